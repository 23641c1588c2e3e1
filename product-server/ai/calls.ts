// Calls that cost money and belong to a job: each is made once, whenever the server is stopped.
//
//   begun ──(answer, kept together with the end)──> done
//     ├──(`NotDone`)──> not-done ──> may begin again
//     └──(failure, restart)──> outcome-unknown ──(a look at the same call)──> done
//
// One without an end that this process isn't waiting for is one whose end nobody saw.
import type { Ground } from '../endpoint.ts';
import { inTransaction } from '../migrations.ts';
import { NotDone } from './functions.ts';
import type { CountedUse, Meter, Use, Uses } from './uses.ts';

export type Purpose = 'feedback' | 'development';
export type CallState = 'running' | 'done' | 'not-done' | 'outcome-unknown';

/** What the call really used, where the service tells. What isn't told counts as the most that was allowed. */
// biome-ignore lint/suspicious/noConfusingVoidType: most keep what came, and have nothing to tell.
type Used = Readonly<Partial<Record<Meter, number>>> | void;

export interface Once<Told> {
  readonly purpose: Purpose;
  /** The job's name, the same for ever. */
  readonly job: string;
  readonly uses: readonly Use[];
  ask(call: string): Promise<Told>;
  /** Keeps what came, in one transaction with the end of the call. */
  keep(told: Told): Used;
}

export interface Call {
  readonly state: CallState;
  /** In milliseconds. */
  readonly begun: number;
  readonly ended?: number;
}

export interface Calls {
  once<Told>(call: Once<Told>): Promise<CallState | 'limit'>;
  /** Ends a call of unknown outcome, once a look at it has told its end: in one transaction with what it brought. */
  settle(purpose: Purpose, job: string, keep: () => Used): void;
  of(purpose: Purpose, job: string): Call | undefined;
  latest(purpose: Purpose): Call | undefined;
}

export function openCalls(
  { database, clock, settled = async () => {} }: Pick<Ground, 'database' | 'clock' | 'settled'>,
  uses: Uses,
): Calls {
  const find = database.prepare('SELECT * FROM ai_calls WHERE purpose = ? AND job = ?');
  const newest = database.prepare('SELECT * FROM ai_calls WHERE purpose = ? ORDER BY begun DESC LIMIT 1');
  const begin = database.prepare('INSERT OR REPLACE INTO ai_calls VALUES (?, ?, ?, NULL, NULL, ?)');
  const end = database.prepare('UPDATE ai_calls SET ended = ?, outcome = ? WHERE purpose = ? AND job = ?');
  const running = new Set<string>();
  const nameOf = (purpose: Purpose, job: string) => `${purpose}-${job}`;

  function read(row: ReturnType<typeof find.get>): Call | undefined {
    if (!row) return undefined;
    const isRunning = running.has(nameOf(row.purpose as Purpose, String(row.job)));
    return {
      state: (row.outcome as CallState | null) ?? (isRunning ? 'running' : 'outcome-unknown'),
      begun: Number(row.begun),
      ...(row.ended !== null && { ended: Number(row.ended) }),
    };
  }
  function finish(purpose: Purpose, job: string, outcome: CallState, used: Used): void {
    uses.correct(JSON.parse(String(find.get(purpose, job)?.uses)) as readonly CountedUse[], used ?? {});
    end.run(clock.now(), outcome, purpose, job);
  }

  function lose(call: string, why: unknown = 'The service failed'): CallState {
    console.error(`Nobody can tell any more how the call ${call} ended:`, why);
    return 'outcome-unknown';
  }

  const calls: Calls = {
    async once({ purpose, job, uses: wanted, ask, keep }) {
      const before = calls.of(purpose, job)?.state;
      if (before && before !== 'not-done') return before;
      const isBegun = inTransaction(database, () => {
        const counted = uses.take(wanted);
        if (counted) begin.run(purpose, job, clock.now(), JSON.stringify(counted));
        return counted !== undefined;
      });
      if (!isBegun) return 'limit';
      const call = nameOf(purpose, job);
      running.add(call);
      try {
        await settled().catch((error) => Promise.reject(new NotDone(error.message)));
        const told = await ask(call);
        try {
          inTransaction(database, () => finish(purpose, job, 'done', keep(told)));
          return 'done';
        } catch (error) {
          return lose(call, error);
        }
      } catch (error) {
        // Some services repeat the key that they were sent: their words stay out of the log.
        if (!(error instanceof NotDone)) return lose(call, (error as { readonly code?: unknown } | undefined)?.code);
        // An attempt at which the service did nothing stays counted all the same.
        inTransaction(database, () => finish(purpose, job, 'not-done', { 'development-micros': 0 }));
        return 'not-done';
      } finally {
        running.delete(call);
      }
    },
    settle: (purpose, job, keep) =>
      inTransaction(database, () => {
        if (calls.of(purpose, job)?.state === 'outcome-unknown') finish(purpose, job, 'done', keep());
      }),
    of: (purpose, job) => read(find.get(purpose, job)),
    latest: (purpose) => read(newest.get(purpose)),
  };
  return calls;
}
