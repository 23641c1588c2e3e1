// Idempotency keys: what a request has made, for good. After a lost answer people press once more, and may have changed
// their words meanwhile: then what is there takes the newest ones. The same words again change nothing, as their author
// may have gone on with them on another device.
import type { DatabaseSync } from 'node:sqlite';
import { hashOf } from './hash.ts';
import { migrate } from './migrations.ts';

const STEPS = [
  `CREATE TABLE made_before (
    account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, request TEXT NOT NULL, made TEXT NOT NULL,
    PRIMARY KEY (account, request)
  ) WITHOUT ROWID;`,
  // The hash of the last words that came with the request. Older rows have none.
  'ALTER TABLE made_before ADD COLUMN said TEXT',
  `-- In a table of its own: after an update that is taken back, the server from before writes its three columns again.
  ALTER TABLE made_before DROP COLUMN said;
  CREATE TABLE said_before (
    account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, request TEXT NOT NULL, said TEXT NOT NULL,
    PRIMARY KEY (account, request)
  ) WITHOUT ROWID;`,
  // Conversations look up which request made a message, and tell its author.
  'CREATE INDEX made_before_made ON made_before (made, account)',
];

export const migrateIdempotencyKeys = (database: DatabaseSync): void => migrate(database, 'made-before', STEPS);

/**
 * In milliseconds. Older apps name no request: from them, the same words at the same place are the same write for this
 * long.
 */
const SAME_WRITE = 120_000;
/** For a query: what was created at about that time. Nothing from a clock that was ahead counts for longer. */
export const createdAbout = (now: string): string =>
  `created BETWEEN ${now} - ${SAME_WRITE} AND ${now} + ${SAME_WRITE}`;

/** Guests have no account that could remember it: what they make has this id, always the same for the same request. */
export const idFor = (person: string, request: string): string => hashOf(`${person} ${request}`).slice(0, 32);

export interface IdempotencyKeys {
  /** The id of what this request made. */
  by(account: string, request: unknown): string | undefined;
  remember(account: string, request: string | undefined, made: string, ...said: readonly unknown[]): void;
  /** Whether the request came with these very words the last time. */
  isSame(account: string, request: string | undefined, ...said: readonly unknown[]): boolean;
}

export function openIdempotencyKeys(database: DatabaseSync): IdempotencyKeys {
  const find = database.prepare('SELECT made FROM made_before WHERE account = ? AND request = ?');
  const keep = database.prepare('INSERT OR REPLACE INTO made_before VALUES (?, ?, ?)');
  const keepSaid = database.prepare('INSERT OR REPLACE INTO said_before VALUES (?, ?, ?)');
  const findSame = database.prepare('SELECT 1 FROM said_before WHERE account = ? AND request = ? AND said = ?');
  const hash = (said: readonly unknown[]) => hashOf(JSON.stringify(said)).slice(0, 16);
  return {
    by(account, request) {
      const row = typeof request === 'string' ? find.get(account, request) : undefined;
      return row && String(row.made);
    },
    remember(account, request, made, ...said) {
      if (request === undefined) return;
      keep.run(account, request, made);
      if (said.length > 0) keepSaid.run(account, request, hash(said));
    },
    isSame: (account, request = '', ...said) => findSame.get(account, request, hash(said)) !== undefined,
  };
}
