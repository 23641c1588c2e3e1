// Idempotency keys: what a request has made, for good. After a lost answer people press once more, and may have changed
// their words meanwhile: then what is there takes the newest ones.
import type { DatabaseSync } from 'node:sqlite';
import { hashOf } from './hash.ts';
import { migrate } from './migrations.ts';

const STEPS = [
  `CREATE TABLE made_before (
    account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, request TEXT NOT NULL, made TEXT NOT NULL,
    PRIMARY KEY (account, request)
  ) WITHOUT ROWID;`,
];

export const migrateIdempotencyKeys = (database: DatabaseSync): void => migrate(database, 'made-before', STEPS);

/** Older apps name no request. From them, the same words at the same place are the same write for so long. */
export const SAME_WRITE = 120_000;

/** Guests have no account that could remember it: what they make has this id, always the same for the same request. */
export const idFor = (person: string, request: string): string => hashOf(`${person} ${request}`).slice(0, 32);

export interface IdempotencyKeys {
  /** The id of what this request made. */
  by(account: string, request: unknown): string | undefined;
  remember(account: string, request: string | undefined, made: string): void;
}

export function openIdempotencyKeys(database: DatabaseSync): IdempotencyKeys {
  const find = database.prepare('SELECT made FROM made_before WHERE account = ? AND request = ?');
  const keep = database.prepare('INSERT OR REPLACE INTO made_before VALUES (?, ?, ?)');
  return {
    by(account, request) {
      const row = typeof request === 'string' ? find.get(account, request) : undefined;
      return row && String(row.made);
    },
    remember(account, request, made) {
      if (request !== undefined) keep.run(account, request, made);
    },
  };
}
