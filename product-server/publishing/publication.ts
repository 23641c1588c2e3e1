// Brings an approved state to everybody, in eight steps. Until the last one, people see what they saw before; that one is
// a single transaction. If the server is killed in between, the publication stays open, and only the owner continues
// it.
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
import { inTransaction } from '../migrations.ts';
import { seconds } from '../seconds.ts';
import { isFull } from '../storage.ts';
import { changesOf } from './changes.ts';
import { openRecords, type PublicationRow } from './publication-records.ts';
import { progressAt, type StepParts, stepsOf } from './publication-steps.ts';
import type { PageState } from './states.ts';

export interface Publication {
  /** How far the last publication is. */
  progress(): PublicationProgress | undefined;
  /** The newest publication comes first. */
  all(): readonly PublicationProgress[];
  /** The state whose publication was approved and hasn't ended. */
  open(): { readonly state: string; readonly isRunning: boolean } | undefined;
  /** Notes the beginning, within the caller's transaction; `run` follows when that is certain. */
  begin(state: PageState, request: string): void;
  /** `from` is the folder where the state lies. */
  run(from: string): void;
  /** Ends a publication that can't go on. */
  giveUp(reason: string): void;
  /** Comes back once nothing runs any more. */
  ended(): Promise<void>;
  close(): void;
}

interface Running {
  now: PublicationProgress;
  end?: Promise<void>;
}

const ENDED = { running: false, workerState: 'inactive' } as const;

export function openPublication(
  { database, clock, operators }: Pick<Ground, 'database' | 'clock' | 'operators'>,
  parts: StepParts,
): Publication {
  const { states, cleanUp } = parts;
  const records = openRecords(database);
  let running: Running | undefined;
  let closed = false;

  function progressAfter(now: PublicationProgress, more: PublicationProgress): PublicationProgress {
    const next = { ...now, ...more, updated: seconds(clock.now()), sequence: (now.sequence ?? 0) + 1 };
    const band = PUBLICATION_STAGES.find(({ id }) => id === next.phase)?.band;
    return band
      ? { ...next, operationPercent: band[0] + ((band[1] - band[0]) * (next.stagePercent ?? 0)) / 100 }
      : next;
  }

  const logEnd = ({ state, request }: PublicationRow, outcome: 'ok' | 'failed', before?: string, after?: string) =>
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

  async function publish(openRow: PublicationRow, state: PageState, folder: string, thisRun: Running): Promise<void> {
    const tell = (more: PublicationProgress) => {
      if (closed) return;
      const { updated } = thisRun.now;
      thisRun.now = progressAfter(thisRun.now, more);
      // Each second is written: a publication that is found interrupted tells nothing older than what was seen.
      if (thisRun.now.updated !== updated) records.keep(openRow, thisRun.now, true);
    };
    const { served, steps, isBaseWhole } = stepsOf(state, folder, parts, tell);
    function finalize(): void {
      const changes = changesOf(served, state).map(({ area, id, title }) => ({ area, item: id, title }));
      thisRun.now = inTransaction(database, () => {
        states.publish(state.id, changes);
        if (served && !isBaseWhole()) states.keep(served.id, false);
        const version = states.served()?.published?.version ?? '';
        const all = { phase: 'complete', version, stagePercent: 100, operationPercent: 100 } as const;
        const end = progressAfter(thisRun.now, { ...all, ...ENDED });
        records.keep(openRow, end, false);
        logEnd(openRow, 'ok', served?.published?.version, version);
        return end;
      });
    }
    for (const { id: phase } of PUBLICATION_STAGES) {
      tell(progressAt(phase, state));
      records.keep(openRow, thisRun.now, true);
      await { ...steps, finalize }[phase]();
      if (closed) return;
    }
    // People have the new state already, whatever becomes of the old ones.
    await cleanUp().catch(console.error);
  }

  /** Ends a publication as failed. What it had told stays, with the stage at which it was. */
  function fail(openRow: PublicationRow, now: PublicationProgress, reason: string): void {
    const stage = PUBLICATION_STAGES.find(({ id }) => id === (now.failedPhase ?? now.phase))?.id;
    const failed = { phase: 'failed', message: reason, ...ENDED, ...(stage && { failedPhase: stage }) } as const;
    const record = progressAfter(now, failed);
    inTransaction(database, () => {
      records.keep(openRow, record, false);
      logEnd(openRow, 'failed');
    });
  }

  const publication: Publication = {
    progress() {
      const lastRow = records.last();
      if (!lastRow) return undefined;
      const serverNow = seconds(clock.now());
      if (running) return { ...running.now, serverNow };
      const { phase, ...record } = lastRow.record;
      if (!lastRow.isOpen) return { ...lastRow.record, serverNow };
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
    all: records.all,
    open() {
      const found = records.last();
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
        sequence: (records.last()?.record.sequence ?? 0) + 1,
      };
      records.keep({ state: id, started: now, request }, record, true);
    },
    run(from) {
      if (running) {
        // The publication before may still be tidying up.
        void running.end?.then(() => publication.run(from));
        return;
      }
      const openRow = records.last();
      const state = openRow && states.find(openRow.state);
      if (!openRow?.isOpen || !state || closed) return;
      const thisRun: Running = { now: { ...openRow.record, running: true, workerState: 'active' } };
      running = thisRun;
      thisRun.end = publish(openRow, state, from, thisRun)
        .catch((error) => {
          if (closed) return;
          if (!(error instanceof Refused)) console.error(error);
          const full = isFull(error) && 'Auf dem Server ist kein Platz mehr.';
          fail(openRow, thisRun.now, error instanceof Refused ? error.message : full || 'Serverfehler');
        })
        .catch(console.error)
        .finally(() => {
          running = undefined;
        });
    },
    giveUp(reason) {
      const open = records.last();
      if (open?.isOpen && !running) fail(open, open.record, reason);
    },
    ended: async () => running?.end,
    close() {
      closed = true;
    },
  };
  return publication;
}
