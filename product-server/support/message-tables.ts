import type { DatabaseSync } from 'node:sqlite';
import { migrate } from '../migrations.ts';

/** The tables of the messages to users. */
const MESSAGE_TABLES = [
  `CREATE TABLE service_messages (id TEXT PRIMARY KEY, published INTEGER NOT NULL, withdrawn INTEGER) WITHOUT ROWID;
  CREATE TABLE service_message_receipts (
    message TEXT, scope TEXT, status TEXT, PRIMARY KEY (message, scope, status)
  ) WITHOUT ROWID;
  CREATE INDEX service_message_readers ON service_message_receipts (scope);`,
  // Times are in milliseconds, as everywhere.
  'UPDATE service_messages SET published = published * 1000, withdrawn = withdrawn * 1000',
  // Earlier messages stood in a file. Those that were still out are withdrawn.
  `CREATE TABLE withdrawn_messages (id TEXT PRIMARY KEY, at INTEGER NOT NULL) WITHOUT ROWID;
  CREATE INDEX withdrawn_messages_at ON withdrawn_messages (at);
  INSERT INTO withdrawn_messages SELECT id, coalesce(withdrawn, unixepoch() * 1000) FROM service_messages;
  DROP TABLE service_messages;
  DELETE FROM service_message_receipts;
  CREATE TABLE service_message_sums (
    message TEXT, status TEXT, count INTEGER NOT NULL, PRIMARY KEY (message, status)
  ) WITHOUT ROWID;

  CREATE TABLE service_messages (
    number INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, revision INTEGER NOT NULL, writer TEXT, content TEXT NOT NULL,
    created INTEGER NOT NULL, published INTEGER, withdrawn INTEGER
  );
  CREATE INDEX service_messages_out ON service_messages (published) WHERE withdrawn IS NULL;
  CREATE INDEX service_messages_by ON service_messages (writer);

  -- Made by the server for a page that reported an error.
  CREATE TABLE service_notices (
    number INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, scope TEXT NOT NULL, client TEXT NOT NULL, code TEXT NOT NULL,
    content TEXT NOT NULL, published INTEGER NOT NULL, expires INTEGER NOT NULL, resolved INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX service_notices_for ON service_notices (scope, client);
  CREATE TABLE service_errors (
    scope TEXT, event TEXT, code TEXT NOT NULL, at INTEGER NOT NULL, PRIMARY KEY (scope, event)
  ) WITHOUT ROWID;
  CREATE INDEX service_errors_at ON service_errors (at, code);`,
];

export const migrateMessages = (database: DatabaseSync): void => migrate(database, 'service-messages', MESSAGE_TABLES);
