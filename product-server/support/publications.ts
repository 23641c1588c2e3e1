// When each message of the operators went out, and who has done what with it.
import { hashOf } from '../account/accounts.ts';
import type { Ground } from '../endpoint.ts';
import { seconds } from '../seconds.ts';
import { allOrNone, growTables } from '../tables.ts';

const STEPS = [
  `CREATE TABLE service_messages (id TEXT PRIMARY KEY, published INTEGER NOT NULL, withdrawn INTEGER) WITHOUT ROWID;
  CREATE TABLE service_message_receipts (
    message TEXT, scope TEXT, status TEXT, PRIMARY KEY (message, scope, status)
  ) WITHOUT ROWID;
  CREATE INDEX service_message_readers ON service_message_receipts (scope);`,
  // Milliseconds, as everywhere.
  'UPDATE service_messages SET published = published * 1000, withdrawn = withdrawn * 1000',
];

/** No message lives longer, so nobody has to hear of it any more. */
const WEEK = 604_800_000;
const MOST_WITHDRAWN = 100;

/** Whom a message is for: an account, or a guest's page. Nobody learns from it who that is. */
export const scopeOf = (account: string | undefined, page: string): string =>
  hashOf(account === undefined ? `page ${page}` : `account ${account}`);

export interface Publications {
  /** These hold now: new ones go out, and missing ones are withdrawn. */
  follow(ids: readonly string[]): void;
  /** In Unix seconds. */
  publishedAt(id: string): number;
  knows(id: string): boolean;
  withdrawn(): readonly string[];
  /** Once for each of them. */
  count(id: string, scope: string, status: string): void;
  has(id: string, scope: string, status: string): boolean;
}

export function openPublications({ database, clock, accounts }: Ground): Publications {
  growTables(database, 'service-messages', STEPS);
  // Those that were made for an error didn't outlive the server.
  database.exec('DELETE FROM service_message_receipts WHERE message NOT IN (SELECT id FROM service_messages)');
  const find = database.prepare('SELECT published, withdrawn FROM service_messages WHERE id = ?');
  const open = database.prepare('SELECT id FROM service_messages WHERE withdrawn IS NULL');
  const publish = database.prepare('INSERT OR REPLACE INTO service_messages VALUES (?, ?, NULL)');
  const withdraw = database.prepare('UPDATE service_messages SET withdrawn = ? WHERE id = ?');
  const gone = database.prepare(
    `SELECT id FROM service_messages WHERE withdrawn > ? ORDER BY withdrawn DESC LIMIT ${MOST_WITHDRAWN}`,
  );
  const add = database.prepare('INSERT OR IGNORE INTO service_message_receipts VALUES (?, ?, ?)');
  const receipt = database.prepare(
    'SELECT 1 FROM service_message_receipts WHERE message = ? AND scope = ? AND status = ?',
  );
  const forget = database.prepare('DELETE FROM service_message_receipts WHERE scope = ?');
  accounts.whenRemoved((id) => void forget.run(scopeOf(id, '')));

  return {
    follow(ids) {
      allOrNone(database, () => {
        const before = open.all().map(({ id }) => String(id));
        for (const id of ids) if (!before.includes(id)) publish.run(id, clock.now());
        for (const id of before) if (!ids.includes(id)) withdraw.run(clock.now(), id);
      });
    },
    publishedAt: (id) => seconds(find.get(id)?.published),
    knows: (id) => find.get(id) !== undefined,
    withdrawn: () => gone.all(clock.now() - WEEK).map(({ id }) => String(id)),
    count: (id, scope, status) => void add.run(id, scope, status),
    has: (id, scope, status) => receipt.get(id, scope, status) !== undefined,
  };
}
