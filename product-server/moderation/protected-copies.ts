// A soft delete: what was public and is deleted is kept, whole enough to be put back. One removal is one case, with all
// that went along.
import { type PublicKind, partOf } from '../../app/shared/moderation/public-parts.ts';
import type { Ground } from '../endpoint.ts';
import { inTransaction, migrate } from '../migrations.ts';
import { newId } from '../new-id.ts';
import { createRowsOf } from './copied-rows.ts';
import { type FileChecks, openFileChecks } from './file-checks.ts';
import { createRestorableFiles, type RestorableFiles } from './restorable-files.ts';

export interface ProtectedCopies {
  /** Copies the thing, and takes it away: both, or neither. Private things leave no copy. */
  remove<Result>(thing: Removal, take: () => Result): Result;
  /** Gives the thing's author, and the role in which somebody took it away: "author", or that of an operator. */
  removal(
    kind: PublicKind,
    id: string,
  ): { readonly id: string; readonly author: string | null; readonly role: string } | undefined;
  readonly files: FileChecks;
  readonly restorable: RestorableFiles;
}

interface Removal {
  readonly kind: PublicKind;
  readonly id: string;
  readonly by: string;
  readonly role: string;
  /** What operators note about the removal. */
  readonly reason?: string;
}

const STEPS = [
  `CREATE TABLE protected_copies (
    number INTEGER PRIMARY KEY, removal TEXT NOT NULL, kind TEXT NOT NULL, target TEXT NOT NULL,
    -- Both are gone once the author's account is.
    author TEXT, record TEXT,
    removedBy TEXT, role TEXT NOT NULL, at INTEGER NOT NULL
  );
  CREATE INDEX protected_copies_of ON protected_copies (author);
  CREATE INDEX protected_copies_by ON protected_copies (removedBy);
  CREATE INDEX protected_copies_in ON protected_copies (removal);
  -- They stay on the disk as long as this says so.
  CREATE TABLE protected_files (file TEXT PRIMARY KEY, owner TEXT NOT NULL) WITHOUT ROWID;
  CREATE INDEX protected_files_of ON protected_files (owner);
  DROP TRIGGER layer_files_removed;
  CREATE TRIGGER layer_files_removed AFTER DELETE ON layer_files
    WHEN old.id NOT IN (SELECT file FROM protected_files) BEGIN
    INSERT INTO layer_stray_files VALUES (old.id);
  END;
  CREATE TRIGGER protected_files_removed AFTER DELETE ON protected_files BEGIN
    INSERT OR IGNORE INTO layer_stray_files VALUES (old.file);
  END;

  -- Each member's rating of a thing, to be named by.
  CREATE TABLE rating_names (
    id TEXT PRIMARY KEY, kind TEXT NOT NULL, target TEXT NOT NULL,
    account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, created INTEGER,
    UNIQUE (account, kind, target)
  );
  INSERT INTO rating_names
    SELECT lower(hex(randomblob(16))), kind, target, account, NULL
    FROM (SELECT DISTINCT kind, target, account FROM layer_ratings);
  CREATE TRIGGER layer_ratings_named AFTER INSERT ON layer_ratings
    WHEN NOT EXISTS (SELECT 1 FROM rating_names
      WHERE account = new.account AND kind = new.kind AND target = new.target) BEGIN
    INSERT INTO rating_names VALUES
      (lower(hex(randomblob(16))), new.kind, new.target, new.account, unixepoch() * 1000);
  END;`,
  'CREATE INDEX protected_copies_target ON protected_copies (target)',
  // A case has the number of its first copy, which is the thing itself.
  `CREATE TABLE deletion_cases (
    number INTEGER PRIMARY KEY, removal TEXT NOT NULL UNIQUE, kind TEXT NOT NULL, part TEXT NOT NULL,
    status TEXT NOT NULL DEFAULT 'pending', appeal TEXT NOT NULL DEFAULT 'none', restored INTEGER,
    reason TEXT NOT NULL DEFAULT '', note TEXT NOT NULL DEFAULT '', decision TEXT NOT NULL DEFAULT ''
  );
  -- What is not known any more counts as a picture, which fewer may see.
  INSERT INTO deletion_cases (number, removal, kind, part)
    SELECT min(number), removal, kind, iif(kind = 'content', coalesce(record ->> 'type', 'image'), kind)
    FROM protected_copies GROUP BY removal;
  ALTER TABLE protected_files ADD COLUMN sha TEXT;
  ALTER TABLE protected_files ADD COLUMN state TEXT NOT NULL DEFAULT 'pending';
  CREATE INDEX protected_files_pending ON protected_files (state) WHERE state = 'pending';
  CREATE INDEX rating_names_new ON rating_names (ifnull(created, 0), id);`,
  // A file that was put back belongs to both, its place and the archive: only the last of them clears the disk.
  `DROP TRIGGER protected_files_removed;
  CREATE TRIGGER protected_files_removed AFTER DELETE ON protected_files
    WHEN old.file NOT IN (SELECT id FROM layer_files) BEGIN
    INSERT OR IGNORE INTO layer_stray_files VALUES (old.file);
  END;`,
  // Others' stars for an account go with it.
  `CREATE INDEX rating_names_of ON rating_names (target) WHERE kind = 'user';
  CREATE INDEX protected_copies_rating ON protected_copies (record ->> 'target') WHERE kind = 'rating';
  CREATE TRIGGER ratings_forgotten AFTER DELETE ON accounts BEGIN
    DELETE FROM rating_names WHERE kind = 'user' AND target = old.id;
    UPDATE protected_copies SET author = NULL, record = NULL WHERE kind = 'rating' AND record ->> 'target' = old.id;
  END;
  DELETE FROM rating_names WHERE kind = 'user' AND target NOT IN (SELECT id FROM accounts);
  UPDATE protected_copies SET author = NULL, record = NULL WHERE kind = 'rating' AND record ->> 'kind' = 'user'
    AND record ->> 'target' NOT IN (SELECT id FROM accounts);`,
  // Files come back with what cameras noted in them: out of the archive, or in a backup, which has each as it first read
  // it. There, checksums may be those of files that had lost their notes.
  `CREATE TRIGGER layer_files_back AFTER INSERT ON layer_files WHEN new.id IN (SELECT file FROM protected_files) BEGIN
    INSERT OR IGNORE INTO layer_files_with_notes VALUES (new.id);
  END;
  CREATE TRIGGER files_back_in_backup AFTER INSERT ON restores BEGIN
    INSERT OR IGNORE INTO layer_files_with_notes
      SELECT id FROM layer_files WHERE mime LIKE 'image/%' OR mime = 'video/mp4';
    UPDATE protected_files SET sha = NULL, state = 'pending' WHERE state = 'verified';
  END;
  INSERT OR IGNORE INTO layer_files_with_notes SELECT id FROM layer_files JOIN protected_files ON file = id;`,
];

export const migrateProtectedCopies = (database: Ground['database']): void =>
  migrate(database, 'protected-copies', STEPS);

/** The cases that are about something of this account's. */
const THEIRS = 'SELECT number FROM protected_copies WHERE author = ?1';

export function openProtectedCopies(
  ground: Pick<Ground, 'database' | 'search' | 'clock' | 'accounts' | 'layers'>,
): ProtectedCopies {
  const { database, clock, accounts } = ground;
  const files = openFileChecks(ground);
  const restorable = createRestorableFiles(ground);
  const rowsOf = createRowsOf(database);
  const insert = database.prepare(
    `INSERT INTO protected_copies (removal, kind, target, author, record, removedBy, role, at)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?) RETURNING number`,
  );
  const insertCase = database.prepare(
    'INSERT INTO deletion_cases (number, removal, kind, part, reason) VALUES (?, ?, ?, ?, ?)',
  );
  const findLastCopy = database.prepare(
    'SELECT removal, author, role FROM protected_copies WHERE target = ? AND kind = ? ORDER BY number DESC LIMIT 1',
  );
  const undo = database.prepare('DELETE FROM protected_copies WHERE removal = ?');
  const close = database.prepare('DELETE FROM deletion_cases WHERE removal = ?');
  // Operators' notes may speak of the person.
  const silence = database.prepare(
    `UPDATE deletion_cases SET reason = '', note = '', decision = '' WHERE number IN (${THEIRS})`,
  );
  // Answers below the person's own words go along.
  const empty = database.prepare(
    `UPDATE protected_copies SET author = NULL, record = NULL
      WHERE number IN (${THEIRS} UNION SELECT along.number FROM deletion_cases
        JOIN protected_copies AS along USING (removal) WHERE deletion_cases.number IN (${THEIRS}))`,
  );
  const forgetRemover = database.prepare('UPDATE protected_copies SET removedBy = NULL WHERE removedBy = ?');
  accounts.whenRemoved((id) => {
    files.release(id);
    silence.run(id);
    empty.run(id);
    forgetRemover.run(id);
  });

  return {
    files,
    restorable,
    remove: ({ kind, id, by, role, reason = '' }, removeOriginal) =>
      inTransaction(database, () => {
        const removal = newId();
        for (const [at, { part, target, author, record }] of rowsOf(kind, id).entries()) {
          const copy = [removal, part, target, author, JSON.stringify(record), by, role, clock.now()] as const;
          const [row] = insert.all(...copy);
          if (at === 0) insertCase.run(Number(row?.number), removal, kind, partOf(kind, String(record.type)), reason);
          if (part === 'profile-media') {
            files.protect(target, String(author));
            restorable.clearOldest(String(author));
          }
        }
        const result = removeOriginal();
        // If nothing was taken away, there is no case.
        if (result === false) {
          undo.run(removal);
          close.run(removal);
        }
        return result;
      }),
    removal(kind, id) {
      const row = findLastCopy.get(id, kind);
      return (
        row && {
          id: String(row.removal),
          author: row.author === null ? null : String(row.author),
          role: String(row.role),
        }
      );
    },
  };
}
