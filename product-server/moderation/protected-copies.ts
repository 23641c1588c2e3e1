// What was public and is deleted is kept, whole enough to be put back. Nobody can read it yet: reviews will need it.
import type { StatementSync } from 'node:sqlite';
import type { Ground } from '../endpoint.ts';
import { newId } from '../new-id.ts';
import { isPublicPost } from '../people/rights.ts';
import { allOrNone, growTables } from '../tables.ts';

export type CopiedKind =
  'content' | 'comment' | 'rating' | 'profile-post' | 'profile-comment' | 'profile-media' | 'chat';

export interface ProtectedCopies {
  /** Copies the thing, and takes it away: both, or neither. Private things leave no copy. */
  remove<Result>(
    thing: { readonly kind: CopiedKind; readonly id: string; readonly by: string; readonly role: string },
    take: () => Result,
  ): Result;
  /** Whose it was, and in which role somebody took it away: "author", or that of an operator. */
  removal(kind: CopiedKind, id: string): { readonly author: string | null; readonly role: string } | undefined;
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
];

const COMMENTS = 'SELECT * FROM layer_comments WHERE author IS NOT NULL AND';
/** What was written with the stars for a page goes with them. */
const REVIEW = `SELECT item.id FROM layer_contents AS item JOIN rating_names AS name
  ON name.kind = 'website' AND name.target = layer AND name.account = author WHERE type = 'review' AND name.id = ?`;
const PROFILE_COMMENTS = 'SELECT * FROM people_comments WHERE';
/** Each gives rows with an `author`: the thing, and what goes along with it. */
const rowsOf = (
  find: (sql: string) => StatementSync,
): Readonly<Record<CopiedKind, readonly (readonly [CopiedKind, StatementSync])[]>> => ({
  content: [
    ['content', find('SELECT * FROM layer_contents WHERE id = ?')],
    ['comment', find(`${COMMENTS} content = ?`)],
    ['profile-media', find('SELECT *, owner AS author FROM layer_files WHERE content = ?')],
  ],
  comment: [['comment', find(`${COMMENTS} id = ?`)]],
  rating: [
    [
      'rating',
      find(`SELECT rating.*, rating.account AS author FROM layer_ratings AS rating
        JOIN rating_names AS name USING (account, kind, target) WHERE name.id = ?`),
    ],
    ['content', find(`SELECT * FROM layer_contents WHERE id IN (${REVIEW})`)],
    ['comment', find(`${COMMENTS} content IN (${REVIEW})`)],
  ],
  'profile-post': [
    ['profile-post', find("SELECT * FROM people_posts WHERE audience = 'public' AND id = ?")],
    ['profile-comment', find(`${PROFILE_COMMENTS} ${isPublicPost('post')} AND post = ?`)],
    ['profile-media', find(`SELECT *, owner AS author FROM layer_files WHERE ${isPublicPost('post')} AND post = ?`)],
  ],
  'profile-comment': [['profile-comment', find(`${PROFILE_COMMENTS} ${isPublicPost('post')} AND id = ?`)]],
  'profile-media': [
    [
      'profile-media',
      find(`SELECT *, owner AS author FROM layer_files
        WHERE shown = 1 AND (post IS NULL OR ${isPublicPost('post')}) AND id = ?`),
    ],
  ],
  chat: [
    [
      'chat',
      find("SELECT *, iif(person GLOB 'u:*', substr(person, 3), NULL) AS author FROM chat_messages WHERE id = ?"),
    ],
  ],
});

export function openProtectedCopies({
  database,
  clock,
  accounts,
}: Pick<Ground, 'database' | 'clock' | 'accounts'>): ProtectedCopies {
  growTables(database, 'protected-copies', STEPS);
  const insert = database.prepare(
    `INSERT INTO protected_copies (removal, kind, target, author, record, removedBy, role, at)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
  );
  const protect = database.prepare('INSERT OR IGNORE INTO protected_files VALUES (?, ?)');
  const last = database.prepare(
    'SELECT author, role FROM protected_copies WHERE target = ? AND kind = ? ORDER BY number DESC LIMIT 1',
  );
  const undo = database.prepare('DELETE FROM protected_copies WHERE removal = ?');
  const empty = database.prepare('UPDATE protected_copies SET author = NULL, record = NULL WHERE author = ?');
  const forgetRemover = database.prepare('UPDATE protected_copies SET removedBy = NULL WHERE removedBy = ?');
  const release = database.prepare('DELETE FROM protected_files WHERE owner = ?');
  accounts.whenRemoved((id) => {
    release.run(id);
    empty.run(id);
    forgetRemover.run(id);
  });

  const rows = rowsOf((sql) => database.prepare(sql));

  return {
    remove: ({ kind, id, by, role }, take) =>
      allOrNone(database, () => {
        const removal = newId();
        for (const [part, find] of rows[kind]) {
          for (const row of find.all(id)) {
            const author = row.author === null ? null : String(row.author);
            const target = String(row.id ?? id);
            insert.run(removal, part, target, author, JSON.stringify(row), by, role, clock.now());
            if (part === 'profile-media') protect.run(target, String(author));
          }
        }
        const result = take();
        // Nothing was taken away.
        if (result === false) undo.run(removal);
        return result;
      }),
    removal(kind, id) {
      const row = last.get(id, kind);
      return row && { author: row.author === null ? null : String(row.author), role: String(row.role) };
    },
  };
}
