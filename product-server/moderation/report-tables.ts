import type { DatabaseSync } from 'node:sqlite';
import { migrate } from '../migrations.ts';

const ANSWERED = `CASE
  WHEN kind = 'content' THEN coalesce((SELECT type FROM layer_contents WHERE id = target),
    (SELECT part FROM deletion_cases JOIN protected_copies AS copy USING (number) WHERE copy.target = before.target), 'image')
  WHEN kind = 'media' THEN coalesce((SELECT type FROM layer_contents WHERE id =
    (SELECT content FROM layer_files WHERE id = target)), 'profile-media')
  WHEN kind GLOB 'rating-*' THEN 'rating' ELSE kind END`;

const STEPS = [
  `CREATE TABLE reports (
    id TEXT PRIMARY KEY, reporter TEXT REFERENCES accounts ON DELETE SET NULL,
    kind TEXT NOT NULL, target TEXT NOT NULL, author TEXT REFERENCES accounts ON DELETE CASCADE,
    category TEXT NOT NULL, details TEXT NOT NULL, title TEXT NOT NULL, body TEXT NOT NULL, files TEXT NOT NULL,
    created INTEGER NOT NULL, UNIQUE (reporter, kind, target)
  ) WITHOUT ROWID;
  CREATE INDEX reports_about ON reports (author);
  CREATE TABLE report_requests (
    account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, request TEXT NOT NULL, duplicate INTEGER NOT NULL,
    PRIMARY KEY (account, request)
  ) WITHOUT ROWID;`,
  // Reports keep what operators make of them. Those about an account outlive it, without a word of text.
  `ALTER TABLE reports RENAME TO reports_before;
  CREATE TABLE reports (
    number INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, status TEXT NOT NULL DEFAULT 'open',
    kind TEXT NOT NULL, part TEXT NOT NULL, target TEXT NOT NULL, author TEXT,
    reporter TEXT REFERENCES accounts ON DELETE SET NULL, category TEXT NOT NULL,
    created INTEGER NOT NULL, changed INTEGER NOT NULL,
    -- Of a chat message: where it was said, and what a guest was called.
    room TEXT, name TEXT,
    note TEXT NOT NULL DEFAULT '', details TEXT NOT NULL, title TEXT NOT NULL, body TEXT NOT NULL, files TEXT NOT NULL,
    UNIQUE (reporter, kind, target)
  );
  INSERT INTO reports (id, kind, part, target, author, reporter, category, created, changed, room, name, details, title,
      body, files)
    SELECT id, kind, ${ANSWERED}, target, author, reporter, category, created, created,
      (SELECT room FROM chat_messages WHERE id = target), (SELECT name FROM chat_messages WHERE id = target),
      details, title, body, files
    FROM reports_before AS before ORDER BY created;
  DROP TABLE reports_before;
  CREATE INDEX reports_by_author ON reports (author);
  CREATE INDEX reports_of ON reports (target);
  CREATE INDEX reports_waiting ON reports (number) WHERE status IN ('open', 'working');`,
];

export function migrateReports(database: DatabaseSync): void {
  migrate(database, 'reports', STEPS);
}
