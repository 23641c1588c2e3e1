// Which sign-ins have unlocked the console, and until when.
import type { Clock } from '../../../platform/time/clock.ts';
import type { Ground } from '../../endpoint.ts';
import { hashOf } from '../../hash.ts';
import { migrate } from '../../migrations.ts';
import { createStoredEnds } from '../../stored-ends.ts';
import type { Operator } from '../operators.ts';

const LIFETIME = 8 * 3_600_000;

export interface Unlocking {
  /** In milliseconds; 0 once it was locked again. */
  readonly until: number;
  /** Whether a recovery code unlocked it: anyone who needs one has lost something. */
  readonly recovered: boolean;
}

type SignIn = Pick<Operator, 'token' | 'rights'>;

export interface Unlocked {
  /** Gives nothing for a sign-in that has never unlocked the console. */
  of(token: string): Unlocking | undefined;
  isOpen(signIn: SignIn): boolean;
  open(signIn: SignIn, recovered?: boolean): void;
  lock(token: string): void;
  lockAll(account: string): void;
}

const STEPS = [
  `CREATE TABLE console_unlocked (
    token TEXT PRIMARY KEY REFERENCES account_sign_ins ON DELETE CASCADE, until INTEGER NOT NULL, role TEXT NOT NULL,
    recovered INTEGER NOT NULL
  ) WITHOUT ROWID`,
];

export const migrateUnlocked = (database: Ground['database']): void => migrate(database, 'console-unlocked', STEPS);

export function openUnlocked({ database }: Pick<Ground, 'database'>, clock: Clock): Unlocked {
  const find = database.prepare('SELECT until, role, recovered FROM console_unlocked WHERE token = ?');
  const insert = database.prepare('INSERT OR REPLACE INTO console_unlocked VALUES (?, ?, ?, ?)');
  const lock = database.prepare('UPDATE console_unlocked SET until = 0 WHERE token = ?');
  const lockAll = database.prepare(
    'UPDATE console_unlocked SET until = 0 WHERE token IN (SELECT token FROM account_sign_ins WHERE account = ?)',
  );
  const ends = createStoredEnds(clock, LIFETIME);
  return {
    of(token) {
      const row = find.get(hashOf(token));
      return row && { until: Number(row.until), recovered: row.recovered === 1 };
    },
    isOpen({ token, rights }) {
      const key = hashOf(token);
      const row = find.get(key);
      // The server's start may have given another role since.
      return row !== undefined && !ends.isOver(key, Number(row.until)) && row.role === rights.role;
    },
    open({ token, rights }, recovered = false) {
      const key = hashOf(token);
      insert.run(key, ends.begin(key), rights.role, Number(recovered));
    },
    lock: (token) => void lock.run(hashOf(token)),
    lockAll: (account) => void lockAll.run(account),
  };
}
