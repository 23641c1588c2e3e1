// How much was used of what somebody has to pay for: counted before each call, so that no crowd passes a limit.
import type { Ground } from '../endpoint.ts';
import { inTransaction } from '../migrations.ts';

/** What is counted: calls, but for those whose name says what else. */
export type Meter = 'help' | 'help-tokens' | 'voice-seconds' | 'feedback' | 'development-micros';
/** Whole days and months of UTC. */
type Period = 'day' | 'month';

export interface Use {
  readonly of: Meter;
  readonly per: Period;
  readonly most: number;
  /** One use when absent. */
  readonly amount?: number;
  /** A browser or an app with a limit of its own. It is forgotten with the day. */
  readonly visitor?: string;
}

/** What was counted, so that it can be put right. */
export interface CountedUse extends Required<Pick<Use, 'of' | 'amount' | 'visitor'>> {
  readonly in: string;
}

export interface Uses {
  /** Counts all of them, or none: then one is beyond its limit. */
  take(uses: readonly Use[]): readonly CountedUse[] | undefined;
  /** Puts right what was counted, once a call has told what it really used. */
  correct(counted: readonly CountedUse[], used: Readonly<Partial<Record<Meter, number>>>): void;
  now(of: Meter, per: Period, visitor?: string): number;
}

export function openUses({ database, clock }: Pick<Ground, 'database' | 'clock'>): Uses {
  const find = database.prepare('SELECT amount FROM ai_uses WHERE period = ? AND meter = ? AND visitor = ?');
  const add = database.prepare(
    'INSERT INTO ai_uses VALUES (?1, ?2, ?3, ?4) ON CONFLICT DO UPDATE SET amount = amount + ?4',
  );
  const forget = database.prepare("DELETE FROM ai_uses WHERE visitor > '' AND period < ?");
  /** The period's name, such as `2026-05-04` or `2026-05`. */
  const periodNow = (per: Period) => new Date(clock.now()).toISOString().slice(0, per === 'day' ? 10 : 7);
  let tidied = '';

  const uses: Uses = {
    take: (requestedUses) =>
      inTransaction(database, () => {
        const isBeyond = ({ of, per, visitor, most, amount = 1 }: Use) => uses.now(of, per, visitor) + amount > most;
        if (requestedUses.some(isBeyond)) return undefined;
        const today = periodNow('day');
        if (tidied !== today) forget.run(today);
        tidied = today;
        return requestedUses.map(({ of, per, visitor = '', amount = 1 }) => {
          const counted = { of, in: periodNow(per), visitor, amount };
          add.run(counted.in, of, visitor, amount);
          return counted;
        });
      }),
    correct(counted, used) {
      for (const { of, in: period, visitor, amount } of counted) {
        const really = used[of];
        if (really !== undefined) add.run(period, of, visitor, really - amount);
      }
    },
    now: (of, per, visitor = '') => Number(find.get(periodNow(per), of, visitor)?.amount ?? 0),
  };
  return uses;
}
