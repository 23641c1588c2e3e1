// Brings an approved state to everybody, in eight steps. Until the last one, people see what they saw before; that one is
// a single transaction. Whoever is killed in between finds the publication open, and only the owner continues it.
//
//   begin ──▶ running ──▶ complete
//               │  ╰────▶ failed           told by its progress, and ended
//               ╰ killed ▶ interrupted ──▶ running, with `run`
import {
  PUBLICATION_STAGES,
  type PublicationProgress,
  type PublicationStage,
} from '../../app/shared/console/publication-progress.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { seconds } from '../seconds.ts';
import { isFull } from '../storage.ts';
import { allOrNone, growTables } from '../tables.ts';
import { changesOf } from './changes.ts';
import type { FileList } from './file-list.ts';
import type { FileWork } from './file-thread.ts';
import type { Task } from './file-work.ts';
import type { PageState, States } from './states.ts';

const STEPS = [
  `CREATE TABLE page_publications (
    -- Written anew, a row comes last: clocks may go back.
    number INTEGER PRIMARY KEY AUTOINCREMENT,
    -- It is published once, however often somebody asks.
    state TEXT NOT NULL UNIQUE, started INTEGER NOT NULL, open INTEGER NOT NULL, record TEXT NOT NULL,
    -- The row of the operators' log that tells of it.
    request TEXT NOT NULL
  )`,
];

export interface Publication {
  /** Of the last one. */
  progress(): PublicationProgress | undefined;
  /** The newest first. */
  all(): readonly PublicationProgress[];
  /** The state whose publication was approved and hasn't ended. */
  open(): { readonly state: string; readonly isRunning: boolean } | undefined;
  /** Within the transaction of whoever asks; `run` follows when that is certain. */
  begin(state: PageState, request: string): void;
  /** `from`: where the state lies. */
  run(from: string): void;
  /** Ends one that can't go on. */
  giveUp(reason: string): void;
  /** Nothing runs any more. */
  ended(): Promise<void>;
  close(): void;
}

interface Running {
  now: PublicationProgress;
  end?: Promise<void>;
}

const TOLD = 100;

const ENDED = { running: false, workerState: 'inactive' } as const;

const sizeOf = (files: FileList) => Object.values(files).reduce((sum, { size }) => sum + size, 0);

export function openPublication(
  { database, clock, operators, disk }: Pick<Ground, 'database' | 'clock' | 'operators' | 'disk'>,
  states: States,
  work: FileWork,
  tidy: () => Promise<void>,
): Publication {
  growTables(database, 'page-publications', STEPS);
  const last = database.prepare('SELECT * FROM page_publications ORDER BY number DESC LIMIT 1');
  const latest = database.prepare('SELECT record FROM page_publications ORDER BY number DESC LIMIT ?');
  const write = database.prepare(
    'INSERT OR REPLACE INTO page_publications (state, started, open, record, request) VALUES (?, ?, ?, ?, ?)',
  );
  let running: Running | undefined;
  let closed = false;

  function further(now: PublicationProgress, more: PublicationProgress): PublicationProgress {
    const next = { ...now, ...more, updated: seconds(clock.now()), sequence: (now.sequence ?? 0) + 1 };
    const band = PUBLICATION_STAGES.find(({ id }) => id === next.phase)?.band;
    return band
      ? { ...next, operationPercent: band[0] + ((band[1] - band[0]) * (next.stagePercent ?? 0)) / 100 }
      : next;
  }

  const row = () => {
    const found = last.get();
    return (
      found && {
        state: String(found.state),
        started: Number(found.started),
        isOpen: found.open === 1,
        record: JSON.parse(String(found.record)) as PublicationProgress,
        request: String(found.request),
      }
    );
  };
  type Row = NonNullable<ReturnType<typeof row>>;
  const keep = ({ state, started, request }: Row, record: PublicationProgress, isOpen: boolean) =>
    void write.run(state, started, Number(isOpen), JSON.stringify(record), request);

  const logEnd = ({ state, request }: Row, outcome: 'ok' | 'failed', before?: string, after?: string) =>
    operators.log.write({
      request,
      outcome,
      actor: '',
      action: 'release-publish',
      policy: '',
      target: { kind: 'page-state', id: state },
      before: before && { version: before },
      after: after && { version: after },
    });

  async function publish(open: Row, state: PageState, from: string, mine: Running): Promise<void> {
    const step = (more: PublicationProgress) => {
      mine.now = further(mine.now, more);
    };
    const served = states.served();
    const target = states.folderOf(state.id);
    const base = served && { folder: states.folderOf(served.id), files: served.files };
    const all = { filesTotal: Object.keys(state.files).length, bytesTotal: sizeOf(state.files) };
    let isBaseWhole = true;

    async function through(phase: PublicationStage, task: Task): Promise<readonly string[]> {
      const { length } = Object.keys(task.files);
      const bytes = sizeOf(task.files);
      const { wrong } = await work(task, (done) => {
        const part = bytes > 0 ? done.bytes / bytes : done.files / length;
        const transfer = { known: true, filesDone: done.files, bytesDone: done.bytes, ...all };
        const stage = { phase, filesDone: done.files, filesTotal: length };
        step({
          phase,
          file: done.file,
          stagePercent: part * 100,
          done: done.files,
          total: length,
          bytesDone: done.bytes,
          bytesTotal: bytes,
          ...(phase === 'copy' && { transfer, areas: { website: { changed: true, transfer, stage } } }),
        });
      });
      return wrong;
    }
    async function approved(phase: PublicationStage, task: Task): Promise<void> {
      const [file] = await through(phase, task);
      if (file === undefined) return;
      step({ file });
      throw Refused.of(`Die Datei ${file} ist nicht mehr, wie sie freigegeben wurde.`);
    }
    async function ofBase(phase: PublicationStage, kind: 'check' | 'flush'): Promise<void> {
      if (base && isBaseWhole) isBaseWhole = (await through(phase, { kind, ...base })).length === 0;
    }

    const stages: Readonly<Record<PublicationStage, () => void | Promise<void>>> = {
      async prepare() {
        await tidy();
        const space = await disk();
        if (space && space.free < all.bytesTotal)
          throw Refused.of('Auf dem Server ist zu wenig Platz für diesen Stand.');
      },
      verify: () => approved('verify', { kind: 'check', folder: from, files: state.files }),
      baseline: () => ofBase('baseline', 'check'),
      // It has to outlive a power cut, and is read once more from the disk.
      backup: () => ofBase('backup', 'flush'),
      reverify: () => ofBase('reverify', 'check'),
      rebaseline() {
        if (states.served()?.id !== served?.id) throw Refused.of('Die Vergleichsbasis hat sich inzwischen geändert.');
        // Some disks take two such names for the same.
        const names = Object.keys(state.files).map((file) => file.toLowerCase());
        const twice = names.find((name, at) => names.indexOf(name) !== at);
        if (twice) throw Refused.of(`Zwei Dateien heißen ${twice}.`);
      },
      copy: () => approved('copy', { kind: 'copy', from, folder: target, files: state.files }),
      finalize() {
        const changes = changesOf(served, state).map(({ area, id, title }) => ({ area, item: id, title }));
        mine.now = allOrNone(database, () => {
          states.publish(state.id, changes);
          if (served && !isBaseWhole) states.keep(served.id, false);
          const version = states.served()?.published?.version ?? '';
          const end = further(mine.now, {
            phase: 'complete',
            version,
            ...ENDED,
            stagePercent: 100,
            operationPercent: 100,
          });
          keep(open, end, false);
          logEnd(open, 'ok', served?.published?.version, version);
          return end;
        });
      },
    };
    for (const { id: phase } of PUBLICATION_STAGES) {
      step({ phase, stagePercent: 0, done: 0, total: 0, bytesDone: 0, bytesTotal: 0 });
      keep(open, mine.now, true);
      await stages[phase]();
      if (closed) return;
    }
    // People have it already, whatever becomes of the old ones.
    await tidy().catch(console.error);
  }

  /** What it had told stays, but for where it was. */
  function fail(open: Row, now: PublicationProgress, reason: string): void {
    const stage = PUBLICATION_STAGES.find(({ id }) => id === (now.failedPhase ?? now.phase))?.id;
    const failed = { phase: 'failed', message: reason, ...ENDED, ...(stage && { failedPhase: stage }) } as const;
    const record = further(now, failed);
    allOrNone(database, () => {
      keep(open, record, false);
      logEnd(open, 'failed');
    });
  }

  return {
    progress() {
      const found = row();
      if (!found) return undefined;
      const serverNow = seconds(clock.now());
      if (running) return { ...running.now, serverNow };
      const { phase, ...record } = found.record;
      if (!found.isOpen) return { ...found.record, serverNow };
      return {
        ...record,
        phase: 'interrupted',
        failedPhase: (phase ?? 'prepare') as PublicationStage,
        recoverable: true,
        ...ENDED,
        serverNow,
      };
    },
    all: () => latest.all(TOLD).map(({ record }) => JSON.parse(String(record))),
    open() {
      const found = row();
      return found?.isOpen ? { state: found.state, isRunning: running !== undefined } : undefined;
    },
    begin({ id, digest, files }, request) {
      const now = clock.now();
      const at = seconds(now);
      const transfer = {
        known: true,
        filesDone: 0,
        bytesDone: 0,
        filesTotal: Object.keys(files).length,
        bytesTotal: sizeOf(files),
      };
      const record: PublicationProgress = {
        id,
        digest,
        txid: id,
        version: states.nextVersion(),
        phase: 'prepare',
        started: at,
        updated: at,
        sequence: (row()?.record.sequence ?? 0) + 1,
        transfer,
        areas: { website: { changed: true, transfer } },
      };
      keep({ state: id, started: now, isOpen: true, record, request }, record, true);
    },
    run(from) {
      const open = row();
      const state = open && states.find(open.state);
      if (!open?.isOpen || !state || running || closed) return;
      const mine: Running = { now: { ...open.record, running: true, workerState: 'active' } };
      running = mine;
      mine.end = publish(open, state, from, mine)
        .catch((error) => {
          if (closed) return;
          if (!(error instanceof Refused)) console.error(error);
          const full = isFull(error) && 'Auf dem Server ist kein Platz mehr.';
          fail(open, mine.now, error instanceof Refused ? error.message : full || 'Serverfehler');
        })
        .catch(console.error)
        .finally(() => {
          running = undefined;
        });
    },
    giveUp(reason) {
      const open = row();
      if (open?.isOpen && !running) fail(open, open.record, reason);
    },
    ended: async () => running?.end,
    close() {
      closed = true;
    },
  };
}
