// The Second Layer's tables. What stands in them is public, or says so.
import type { DatabaseSync } from 'node:sqlite';
import { migrate } from '../migrations.ts';
import { addTextFunctions } from '../text-functions.ts';
import { publicTitle } from './page-title.ts';
import { indexed } from './word-index.ts';

/** An item's activity makes it the liveliest of all, also when the clock was set back meanwhile. */
export const liveliest = (now: string): string =>
  `max(${now}, (SELECT ifnull(max(active), 0) + 1 FROM layer_contents))`;

export function migrateLayers(database: DatabaseSync): void {
  addTextFunctions(database);
  database.function('indexed', { deterministic: true }, indexed);
  database.function('publicTitle', (title, url, profile) =>
    publicTitle(String(title), String(url), JSON.parse(String(profile))),
  );
  migrate(database, 'layers', STEPS);
}

const STEPS: readonly string[] = [
  `CREATE TABLE layers (
    id TEXT PRIMARY KEY, url TEXT NOT NULL, title TEXT NOT NULL DEFAULT '',
    revision INTEGER NOT NULL DEFAULT 1, contents INTEGER NOT NULL DEFAULT 0
  ) WITHOUT ROWID;
  CREATE INDEX layers_fullest ON layers (contents) WHERE contents > 0;

  CREATE TABLE layer_preferences (
    account TEXT PRIMARY KEY REFERENCES accounts ON DELETE CASCADE, preferences TEXT NOT NULL
  ) WITHOUT ROWID;

  CREATE TABLE layer_contents (
    id TEXT PRIMARY KEY, layer TEXT NOT NULL REFERENCES layers, type TEXT NOT NULL,
    author TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    title TEXT NOT NULL, body TEXT NOT NULL, rating INTEGER, quote TEXT,
    created INTEGER NOT NULL, edited INTEGER NOT NULL DEFAULT 0, active INTEGER NOT NULL
  );
  CREATE INDEX layer_contents_new ON layer_contents (layer, type, created);
  CREATE INDEX layer_contents_active ON layer_contents (layer, type, active);
  CREATE INDEX layer_contents_everywhere ON layer_contents (type, created);
  CREATE INDEX layer_contents_of ON layer_contents (author);

  -- Whoever adds, changes or removes something, and for whatever reason: the readers' windows learn of it.
  CREATE TRIGGER layer_contents_added AFTER INSERT ON layer_contents BEGIN
    UPDATE layers SET revision = revision + 1, contents = contents + 1 WHERE id = new.layer;
  END;
  CREATE TRIGGER layer_contents_removed AFTER DELETE ON layer_contents BEGIN
    UPDATE layers SET revision = revision + 1, contents = contents - 1 WHERE id = old.layer;
  END;
  CREATE TRIGGER layer_contents_changed AFTER UPDATE OF title, body, rating, quote ON layer_contents BEGIN
    UPDATE layers SET revision = revision + 1 WHERE id = new.layer;
  END;`,

  `CREATE TABLE layer_comments (
    number INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE,
    content TEXT NOT NULL REFERENCES layer_contents ON DELETE CASCADE, parent TEXT,
    -- Nobody once it is deleted: the comment keeps its place, without name and text.
    author TEXT REFERENCES accounts, body TEXT NOT NULL,
    created INTEGER NOT NULL, edited INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX layer_comments_on ON layer_comments (content, author);
  CREATE INDEX layer_comments_of ON layer_comments (author, created);
  CREATE TRIGGER layer_comments_added AFTER INSERT ON layer_comments BEGIN
    UPDATE layers SET revision = revision + 1 WHERE id = (SELECT layer FROM layer_contents WHERE id = new.content);
  END;
  CREATE TRIGGER layer_comments_changed AFTER UPDATE OF body, author ON layer_comments BEGIN
    UPDATE layers SET revision = revision + 1 WHERE id = (SELECT layer FROM layer_contents WHERE id = new.content);
  END;

  CREATE TABLE layer_marks (
    account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    content TEXT NOT NULL REFERENCES layer_contents ON DELETE CASCADE,
    kind TEXT NOT NULL, PRIMARY KEY (account, content, kind)
  ) WITHOUT ROWID;
  CREATE INDEX layer_marks_on ON layer_marks (content);

  CREATE TABLE layer_layouts (
    account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, layer TEXT NOT NULL REFERENCES layers,
    layout TEXT NOT NULL, PRIMARY KEY (account, layer)
  ) WITHOUT ROWID;

  -- Gallery items that a post shows.
  CREATE TABLE layer_attachments (
    content TEXT NOT NULL REFERENCES layer_contents ON DELETE CASCADE,
    item TEXT NOT NULL REFERENCES layer_contents ON DELETE CASCADE,
    PRIMARY KEY (content, item)
  );
  CREATE INDEX layer_attachments_of ON layer_attachments (item);

  -- Private until they belong to something that is published.
  CREATE TABLE layer_files (
    number INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE,
    owner TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, request TEXT, draft TEXT,
    content TEXT REFERENCES layer_contents ON DELETE CASCADE,
    mime TEXT NOT NULL, name TEXT NOT NULL, size INTEGER NOT NULL, width INTEGER, height INTEGER,
    created INTEGER NOT NULL, UNIQUE (owner, request)
  );
  CREATE INDEX layer_files_in ON layer_files (content);
  CREATE INDEX layer_files_private ON layer_files (created) WHERE content IS NULL;
  -- What lies on the disk and belongs to nothing: uploads under way are in here, until they are through.
  CREATE TABLE layer_stray_files (id TEXT PRIMARY KEY) WITHOUT ROWID;
  CREATE TRIGGER layer_files_added AFTER INSERT ON layer_files BEGIN
    DELETE FROM layer_stray_files WHERE id = new.id;
  END;
  CREATE TRIGGER layer_files_removed AFTER DELETE ON layer_files BEGIN
    INSERT INTO layer_stray_files VALUES (old.id);
  END;`,

  `ALTER TABLE layer_marks ADD COLUMN at INTEGER NOT NULL DEFAULT 0;

  -- What can be searched for, in small letters: a row for each item, and for each comment.
  CREATE TABLE layer_words (
    number INTEGER PRIMARY KEY, content TEXT NOT NULL REFERENCES layer_contents ON DELETE CASCADE,
    comment TEXT UNIQUE, words TEXT NOT NULL
  );
  CREATE INDEX layer_words_of ON layer_words (content);
  INSERT INTO layer_words (content, words)
    SELECT id, small(title || char(10) || body || char(10) || ifnull(quote, '')) FROM layer_contents;
  INSERT INTO layer_words (content, comment, words)
    SELECT content, id, small(body) FROM layer_comments WHERE author IS NOT NULL;
  CREATE TRIGGER layer_words_added AFTER INSERT ON layer_contents BEGIN
    INSERT INTO layer_words (content, words)
      VALUES (new.id, small(new.title || char(10) || new.body || char(10) || ifnull(new.quote, '')));
  END;
  CREATE TRIGGER layer_words_changed AFTER UPDATE OF title, body, quote ON layer_contents BEGIN
    UPDATE layer_words SET words = small(new.title || char(10) || new.body || char(10) || ifnull(new.quote, ''))
      WHERE content = new.id AND comment IS NULL;
  END;
  CREATE TRIGGER layer_words_said AFTER INSERT ON layer_comments BEGIN
    INSERT INTO layer_words (content, comment, words) VALUES (new.content, new.id, small(new.body));
  END;
  CREATE TRIGGER layer_words_resaid AFTER UPDATE OF body, author ON layer_comments BEGIN
    DELETE FROM layer_words WHERE comment = new.id;
    INSERT INTO layer_words (content, comment, words)
      SELECT new.content, new.id, small(new.body) WHERE new.author IS NOT NULL;
  END;

  -- What was carried out, for good: sent again, it changes nothing.
  CREATE TABLE layer_requests (
    account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, request TEXT NOT NULL, content TEXT NOT NULL,
    PRIMARY KEY (account, request)
  ) WITHOUT ROWID;

  CREATE TABLE layer_ratings (
    kind TEXT NOT NULL, target TEXT NOT NULL, account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    criterion TEXT NOT NULL, stars INTEGER NOT NULL, PRIMARY KEY (kind, target, account, criterion)
  ) WITHOUT ROWID;
  CREATE INDEX layer_ratings_by ON layer_ratings (account);
  CREATE TRIGGER layer_ratings_gone AFTER DELETE ON layer_contents BEGIN
    DELETE FROM layer_ratings WHERE kind = 'content' AND target = old.id;
  END;

  CREATE TABLE layer_notices (
    number INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE,
    account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, kind TEXT NOT NULL,
    actor TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    content TEXT NOT NULL REFERENCES layer_contents ON DELETE CASCADE,
    -- Empty where the item itself speaks of somebody.
    comment TEXT NOT NULL DEFAULT '', created INTEGER NOT NULL, seen INTEGER NOT NULL DEFAULT 0,
    -- One for each person and text.
    UNIQUE (account, content, comment)
  );
  CREATE INDEX layer_notices_by ON layer_notices (actor);
  CREATE INDEX layer_notices_on ON layer_notices (content);
  CREATE TRIGGER layer_notices_gone AFTER UPDATE OF author ON layer_comments WHEN new.author IS NULL BEGIN
    DELETE FROM layer_notices WHERE comment = new.id;
  END;`,

  // Notices also tell of what stands in no Second Layer.
  `DROP TRIGGER layer_notices_gone;
  CREATE TABLE notices (
    number INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE,
    account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, kind TEXT NOT NULL,
    actor TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    content TEXT REFERENCES layer_contents ON DELETE CASCADE,
    conversation TEXT REFERENCES conversations ON DELETE CASCADE,
    -- The comment or message that it tells of, or who did what. Empty where the item itself speaks of somebody.
    about TEXT NOT NULL DEFAULT '', created INTEGER NOT NULL, seen INTEGER NOT NULL DEFAULT 0,
    -- One for each person and text.
    UNIQUE (account, content, about)
  );
  INSERT INTO notices (number, id, account, kind, actor, content, about, created, seen)
    SELECT number, id, account, kind, actor, content, comment, created, seen FROM layer_notices;
  DROP TABLE layer_notices;
  CREATE INDEX notices_new ON notices (account, number);
  CREATE INDEX notices_by ON notices (actor);
  CREATE INDEX notices_on ON notices (content);
  CREATE INDEX notices_in ON notices (conversation, account) WHERE conversation IS NOT NULL;
  CREATE INDEX notices_about ON notices (about) WHERE about <> '';
  CREATE TRIGGER notices_gone AFTER UPDATE OF author ON layer_comments WHEN new.author IS NULL BEGIN
    DELETE FROM notices WHERE about = new.id AND about <> '';
  END;`,

  // Files are private until they are sent, and then for those who are in the conversation.
  `ALTER TABLE layer_files ADD COLUMN conversation TEXT REFERENCES conversations ON DELETE CASCADE;
  ALTER TABLE layer_files ADD COLUMN message TEXT REFERENCES conversation_messages (id) ON DELETE CASCADE;
  CREATE INDEX layer_files_at ON layer_files (conversation) WHERE conversation IS NOT NULL;
  CREATE INDEX layer_files_with ON layer_files (message) WHERE message IS NOT NULL;
  DROP INDEX layer_files_private;
  CREATE INDEX layer_files_unused ON layer_files (created) WHERE content IS NULL AND message IS NULL;`,

  // Files that a profile or a post on it is to show are private until it names them.
  `ALTER TABLE layer_files ADD COLUMN profileKind TEXT;
  ALTER TABLE layer_files ADD COLUMN shown INTEGER NOT NULL DEFAULT 0;
  ALTER TABLE layer_files ADD COLUMN post TEXT REFERENCES people_posts (id) ON DELETE CASCADE;
  CREATE INDEX layer_files_told ON layer_files (post) WHERE post IS NOT NULL;
  DROP INDEX layer_files_unused;
  CREATE INDEX layer_files_unused ON layer_files (created) WHERE content IS NULL AND message IS NULL AND shown = 0;`,
  // This says that a comment was written in the role of a moderator.
  'ALTER TABLE layer_comments ADD COLUMN moderator INTEGER NOT NULL DEFAULT 0',
  // All subjects share one memory of what requests made.
  `INSERT OR IGNORE INTO made_before (account, request, made) SELECT account, request, content FROM layer_requests;
  DROP TABLE layer_requests;`,

  // New items come by their number, as no clock can be relied on.
  `DROP INDEX layer_contents_new;
  DROP INDEX layer_contents_everywhere;
  CREATE INDEX layer_contents_new ON layer_contents (layer, type);
  CREATE INDEX layer_contents_everywhere ON layer_contents (type);
  CREATE INDEX layer_contents_liveliest ON layer_contents (active);

  -- Every three letters in a row, for \`word-index.ts\`. All from this number on are in it, and some before.
  CREATE VIRTUAL TABLE layer_index USING fts5(
    words, content = '', contentless_delete = 1, detail = none, tokenize = 'trigram case_sensitive 1'
  );
  CREATE TABLE layer_index_from (number INTEGER NOT NULL);
  INSERT INTO layer_index_from SELECT ifnull(max(number), 0) + 1 FROM layer_words;
  -- In which order they are found.
  CREATE TABLE layer_order (number INTEGER PRIMARY KEY, created INTEGER NOT NULL, active INTEGER NOT NULL);
  INSERT INTO layer_order
    SELECT layer_words.number, ifnull(said.created, item.created), ifnull(said.created, item.active)
    FROM layer_words JOIN layer_contents AS item ON item.id = layer_words.content
    LEFT JOIN layer_comments AS said ON said.id = comment;
  CREATE INDEX layer_order_created ON layer_order (created);
  CREATE INDEX layer_order_active ON layer_order (active);

  CREATE TRIGGER layer_index_added AFTER INSERT ON layer_words BEGIN
    INSERT INTO layer_index (rowid, words)
      SELECT new.number, indexed(new.words, layer, iif(new.comment IS NULL, type, 'comment'))
      FROM layer_contents WHERE id = new.content;
    INSERT INTO layer_order
      SELECT new.number, ifnull((SELECT created FROM layer_comments WHERE id = new.comment), created), active
      FROM layer_contents WHERE id = new.content;
  END;
  CREATE TRIGGER layer_index_changed AFTER UPDATE OF words ON layer_words BEGIN
    INSERT OR REPLACE INTO layer_index (rowid, words)
      SELECT new.number, indexed(new.words, layer, iif(new.comment IS NULL, type, 'comment'))
      FROM layer_contents WHERE id = new.content;
  END;
  CREATE TRIGGER layer_index_removed AFTER DELETE ON layer_words BEGIN
    DELETE FROM layer_index WHERE rowid = old.number;
    DELETE FROM layer_order WHERE number = old.number;
  END;
  CREATE TRIGGER layer_order_stirred AFTER UPDATE OF active ON layer_contents BEGIN
    -- Its own words come before all comments.
    UPDATE layer_order SET active = new.active
      WHERE number = (SELECT min(number) FROM layer_words WHERE content = new.id);
  END;
  -- A changed comment keeps its place.
  DROP TRIGGER layer_words_resaid;
  CREATE TRIGGER layer_words_resaid AFTER UPDATE OF body, author ON layer_comments BEGIN
    DELETE FROM layer_words WHERE comment = new.id AND new.author IS NULL;
    UPDATE layer_words SET words = small(new.body) WHERE comment = new.id;
  END;`,

  // These indexes are for anyone who looks through all that is public, the newest first.
  `CREATE INDEX layer_contents_newest ON layer_contents (created, id);
  CREATE INDEX layer_comments_newest ON layer_comments (created, id) WHERE author IS NOT NULL;
  CREATE INDEX layer_files_newest ON layer_files (created, id) WHERE shown = 1;`,

  // A comment that was deleted and comes back is found again.
  `CREATE TRIGGER layer_words_back AFTER UPDATE OF author ON layer_comments
    WHEN old.author IS NULL AND new.author IS NOT NULL
      AND NOT EXISTS (SELECT 1 FROM layer_words WHERE comment = new.id) BEGIN
    INSERT INTO layer_words (content, comment, words) VALUES (new.content, new.id, small(new.body));
  END;
  INSERT INTO layer_words (content, comment, words)
    SELECT content, id, small(body) FROM layer_comments AS said
    WHERE author IS NOT NULL AND NOT EXISTS (SELECT 1 FROM layer_words WHERE comment = said.id);`,

  // The first one to publish had left some pages their host as a name. The next one who knows the title gives it.
  "UPDATE layers SET title = '' WHERE title <> '' AND instr(url, '//' || replace(title, 'www.', '') || '/')",

  // Blocks from before take back the invitations that were open then, too: to groups, and to speak for an institution.
  'INSERT OR REPLACE INTO chat_blocks SELECT * FROM chat_blocks',

  // From this number on, an İ is kept as an i.
  `CREATE TABLE layer_words_from (number INTEGER NOT NULL);
  INSERT INTO layer_words_from SELECT ifnull(max(number) + 1, 0) FROM layer_words;`,

  // Pages had their titles as the first tab told them, with its owner's name. Where nothing stands any more, nobody knows
  // whose name it would be.
  `UPDATE layers SET title = ifnull((
    SELECT publicTitle(layers.title, url, profile) FROM layer_contents AS item JOIN accounts ON accounts.id = author
    WHERE layer = layers.id ORDER BY item.rowid LIMIT 1
  ), '') WHERE title <> ''`,

  // Pages without a title had their address as one.
  "UPDATE layers SET title = '' WHERE title LIKE '%.%/%' AND instr(url, '//' || replace(title, 'www.', ''))",

  // These files came while the notes of cameras were still kept.
  `CREATE TABLE layer_files_with_notes (id TEXT PRIMARY KEY) WITHOUT ROWID;
  INSERT INTO layer_files_with_notes SELECT id FROM layer_files WHERE mime LIKE 'image/%' OR mime = 'video/mp4';`,
];
