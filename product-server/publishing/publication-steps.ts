// What a publication does before its last step, which makes the state the one that people see. Nothing that is served is
// touched here: the state goes into a folder of its own.
import type { PublicationProgress, PublicationStage } from '../../app/shared/console/publication-progress.ts';
import { type Ground, Refused } from '../endpoint.ts';
import type { FileList } from './file-list.ts';
import type { FileWork } from './file-thread.ts';
import type { Done, Task } from './file-work.ts';
import type { PageState, States } from './states.ts';

export interface StepParts {
  readonly states: States;
  readonly work: FileWork;
  readonly disk: Ground['disk'];
  /** Clears old states from the disk. */
  cleanUp(): Promise<void>;
}

const sizeOf = (files: FileList) => Object.values(files).reduce((sum, { size }) => sum + size, 0);
const sumOf = (files: FileList) => ({ filesTotal: Object.keys(files).length, bytesTotal: sizeOf(files) });

const NOTHING = { files: 0, bytes: 0 };

/** How far a step is with these files. All that is published belongs to the web site. */
export function progressAt(
  phase: PublicationStage,
  state: Pick<PageState, 'files'>,
  files: FileList = {},
  done: Omit<Done, 'file'> = NOTHING,
): PublicationProgress {
  const { filesTotal, bytesTotal } = sumOf(files);
  const isAll = phase === 'finalize';
  const all = sumOf(state.files);
  const copied = isAll ? { files: all.filesTotal, bytes: all.bytesTotal } : phase === 'copy' ? done : NOTHING;
  const transfer = { known: true, filesDone: copied.files, bytesDone: copied.bytes, ...all };
  const part = bytesTotal > 0 ? done.bytes / bytesTotal : filesTotal > 0 ? done.files / filesTotal : 0;
  return {
    phase,
    // The file of the step before has nothing to do with this one.
    file: '',
    stagePercent: part * 100,
    done: done.files,
    total: filesTotal,
    bytesDone: done.bytes,
    bytesTotal,
    transfer,
    areas: { website: { changed: true, transfer, stage: { phase, filesDone: done.files, filesTotal } } },
  };
}

export function stepsOf(
  state: PageState,
  /** The folder where the state lies. */
  from: string,
  { states, work, disk, cleanUp }: StepParts,
  tell: (progress: PublicationProgress) => void,
) {
  const served = states.served();
  let isBaseWhole = true;

  async function through(phase: PublicationStage, task: Task): Promise<readonly string[]> {
    const { wrong } = await work(task, (done) =>
      tell({ ...progressAt(phase, state, task.files, done), file: done.file }),
    );
    const { filesTotal: files, bytesTotal: bytes } = sumOf(task.files);
    if (wrong.length === 0) tell(progressAt(phase, state, task.files, { files, bytes }));
    return wrong;
  }
  async function approved(phase: PublicationStage, kind: 'check' | 'copy'): Promise<void> {
    const folder = kind === 'copy' ? states.folderOf(state.id) : from;
    const [file] = await through(phase, { kind, from, folder, files: state.files });
    if (file === undefined) return;
    tell({ file });
    throw Refused.of(`Die Datei ${file} ist nicht mehr, wie sie freigegeben wurde.`);
  }
  async function ofBase(phase: PublicationStage, kind: 'check' | 'flush'): Promise<void> {
    if (!served || !isBaseWhole) return;
    const wrong = await through(phase, { kind, folder: states.folderOf(served.id), files: served.files });
    isBaseWhole = wrong.length === 0;
  }

  const steps: Readonly<Record<Exclude<PublicationStage, 'finalize'>, () => void | Promise<void>>> = {
    async prepare() {
      await cleanUp();
      const space = await disk();
      if (space && space.free < sizeOf(state.files))
        throw Refused.of('Auf dem Server ist zu wenig Platz für diesen Stand.');
    },
    verify: () => approved('verify', 'check'),
    baseline: () => ofBase('baseline', 'check'),
    // The way back has to outlive a power cut, and is read once more from the disk.
    backup: () => ofBase('backup', 'flush'),
    reverify: () => ofBase('reverify', 'check'),
    rebaseline() {
      if (states.served()?.id !== served?.id) throw Refused.of('Die Vergleichsbasis hat sich inzwischen geändert.');
      const names = new Set<string>();
      for (const file of Object.keys(state.files)) {
        // Some disks take two names for the same that differ only in capitals.
        const name = file.toLowerCase();
        if (names.has(name)) throw Refused.of(`Zwei Dateien heißen ${name}.`);
        names.add(name);
      }
    },
    copy: () => approved('copy', 'copy'),
  };
  return {
    served,
    steps,
    /** A damaged state never becomes a way back. */
    isBaseWhole: () => isBaseWhole,
  };
}
