// Makes a state that nobody built the working one: an earlier one that is restored, or one that feedback changed. It
// stays until somebody builds anew, and what it replaces becomes a restore point. If the server is killed meanwhile,
// the old one is still the working state.
import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { sha256 } from '../../platform/files/digest.ts';
import type { PageText } from '../ai/implement-service.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { inTransaction } from '../migrations.ts';
import { designOf } from './changes.ts';
import { type FileList, textOf } from './file-list.ts';
import type { FileWork } from './file-thread.ts';
import type { Publication } from './publication.ts';
import type { Origin, PageState, States } from './states.ts';
import type { WorkingState } from './working-state.ts';

export interface BroughtState {
  readonly files: FileList;
  /** The folder that has the files. */
  readonly from: string;
  readonly origin: Exclude<Origin, 'build' | 'start'>;
  readonly notes?: PageState['notes'];
  /** The files that differ from those in the folder. */
  readonly changed?: readonly PageText[];
  /** The digest of the state in which they were changed: what came meanwhile isn't undone. */
  readonly over?: string;
}

interface Parts extends Pick<Ground, 'database' | 'clock'> {
  readonly states: States;
  readonly working: WorkingState;
  readonly publication: Publication;
  readonly work: FileWork;
}

export async function bringState(
  { database, clock, states, working, publication, work }: Parts,
  { files, from, origin, notes = {}, changed = [], over }: BroughtState,
): Promise<PageState> {
  const refuseWhilePublishing = () => {
    if (publication.open())
      throw Refused.of('Während einer Veröffentlichung bleibt der Arbeitsstand, wie er ist.', 409);
  };
  refuseWhilePublishing();
  if (over !== undefined && working.now().state?.digest !== over)
    throw Refused.of('Inzwischen gibt es einen neueren Arbeitsstand.', 409);
  // Whatever is built meanwhile comes after this state.
  const seenBuild = working.seen();
  const id = states.newId();
  const folder = states.folderOf(id);
  for (const { path, content } of changed) {
    await mkdir(dirname(join(folder, path)), { recursive: true, mode: 0o700 });
    await writeFile(join(folder, path), content, { mode: 0o600, flush: true });
  }
  const copied = await work({ kind: 'copy', from, folder, files });
  if (copied.wrong.length > 0) throw Refused.of('Dieser Stand ist auf dem Server nicht mehr vollständig.', 409);
  const { state: replaced, from: place } = working.now();
  // Somebody may go back and forth: one restore point of each state is enough.
  const isOpen = replaced && !states.history().some(({ digest }) => digest === replaced.digest);
  const kept =
    isOpen && (await work({ kind: 'copy', from: place, folder: states.folderOf(replaced.id), files: replaced.files }));
  return inTransaction(database, () => {
    refuseWhilePublishing();
    if (kept && kept.wrong.length === 0) states.keep(replaced.id, true);
    const design = designOf(states.served(), files);
    const state = { digest: sha256(textOf(files)), files, builtAt: clock.now(), design, origin, notes };
    return states.add({ ...state, seen: seenBuild }, id);
  });
}
