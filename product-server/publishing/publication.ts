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
import { progressAt, type StepParts, stepsOf } from './publication-steps.ts';
import type { PageState } from './states.ts';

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

export function openPublication(
  { database, clock, operators }: Pick<Ground, 'database' | 'clock' | 'operators'>,
  parts: StepParts,
): Publication {
  const { states, tidy } = parts;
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
    const tell = (more: PublicationProgress) => {
      if (closed) return;
      const { updated } = mine.now;
      mine.now = further(mine.now, more);
      // Whoever finds it interrupted tells nothing older than what was seen.
      if (mine.now.updated !== updated) keep(open, mine.now, true);
    };
    const { served, steps, isBaseWhole } = stepsOf(state, from, parts, tell);
    function finalize(): void {
      const changes = changesOf(served, state).map(({ area, id, title }) => ({ area, item: id, title }));
      mine.now = allOrNone(database, () => {
        states.publish(state.id, changes);
        if (served && !isBaseWhole()) states.keep(served.id, false);
        const version = states.served()?.published?.version ?? '';
        const all = { phase: 'complete', version, stagePercent: 100, operationPercent: 100 } as const;
        const end = further(mine.now, { ...all, ...ENDED });
        keep(open, end, false);
        logEnd(open, 'ok', served?.published?.version, version);
        return end;
      });
    }
    for (const { id: phase } of PUBLICATION_STAGES) {
      tell(progressAt(phase, state));
      keep(open, mine.now, true);
      await { ...steps, finalize }[phase]();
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
        updated: (record.updated ?? 0) + 1,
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
      const record: PublicationProgress = {
        id,
        digest,
        txid: id,
        version: states.nextVersion(),
        ...progressAt('prepare', { files }),
        started: at,
        updated: at,
        sequence: (row()?.record.sequence ?? 0) + 1,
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
