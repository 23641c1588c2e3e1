import type { DatabaseSync } from 'node:sqlite';
import { migrate } from '../migrations.ts';

const STEPS = [
  // Databases from before the steps were counted have these tables already.
  `CREATE TABLE IF NOT EXISTS chat_messages (
    id TEXT PRIMARY KEY, room TEXT NOT NULL, sender TEXT NOT NULL, person TEXT NOT NULL,
    name TEXT NOT NULL, text TEXT NOT NULL, at INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS chat_rooms ON chat_messages (room, at);
  CREATE TABLE IF NOT EXISTS chat_blocks (owner TEXT, target TEXT, PRIMARY KEY (owner, target)) WITHOUT ROWID;`,
  // This finds what leaves with an account; guests' messages cost nothing more.
  "CREATE INDEX chat_accounts ON chat_messages (person) WHERE person GLOB 'u:*'",
  // A message tells where it was said: nobody finds the page by its room. Links to a message lead there.
  `ALTER TABLE chat_messages ADD COLUMN scope TEXT;
  ALTER TABLE chat_messages ADD COLUMN url TEXT;`,
  // The proof shows a guest's app that a message is theirs: all else that tells them apart, others see, too.
  `ALTER TABLE chat_messages ADD COLUMN proof TEXT;
  UPDATE chat_messages SET proof = lower(hex(randomblob(32))) WHERE person GLOB 'g:*';`,
  // People who leave for good are found here: those who blocked them forget them, too.
  'CREATE INDEX chat_blocked ON chat_blocks (target)',
  // The network from which a guest wrote: a keyed hash, for as long as the message is kept.
  `ALTER TABLE chat_messages ADD COLUMN network TEXT;
  CREATE INDEX chat_networks ON chat_messages (room, network) WHERE network IS NOT NULL;`,
  // This index is for anyone who looks through all that is public, the newest first.
  'CREATE INDEX chat_newest ON chat_messages (at, id)',
  `-- Nobody comes to speak for the institution of somebody who has blocked them since they were invited, or whom they
  -- have blocked.
  CREATE TRIGGER chat_blocks_between_representatives AFTER INSERT ON chat_blocks BEGIN
    DELETE FROM representatives WHERE status = 'invited' AND account IN (substr(new.owner, 3), substr(new.target, 3))
      AND (SELECT owner FROM institutions WHERE id = institution) IN (substr(new.owner, 3), substr(new.target, 3));
  END;`,
  `-- Which request brought a message: by that, its author's apps know it again. It has a table of its own because, after
  -- an update that is taken back, the server from before writes only the columns that it knows.
  CREATE TABLE chat_requests (
    message TEXT PRIMARY KEY REFERENCES chat_messages ON DELETE CASCADE, request TEXT NOT NULL
  ) WITHOUT ROWID;`,
  // Nothing looks for a room's networks alone any more.
  'DROP INDEX chat_networks',
];

export const migrateChat = (database: DatabaseSync): void => migrate(database, 'chat', STEPS);
