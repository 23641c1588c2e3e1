import type { DatabaseSync } from 'node:sqlite';
import { migrate } from '../migrations.ts';

const STEPS = [
  `CREATE TABLE people_profiles (
    account TEXT PRIMARY KEY REFERENCES accounts ON DELETE CASCADE, settings TEXT NOT NULL
  ) WITHOUT ROWID;

  CREATE TABLE people_friendships (
    asker TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    asked TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    accepted INTEGER NOT NULL DEFAULT 0, PRIMARY KEY (asker, asked)
  ) WITHOUT ROWID;
  CREATE INDEX people_friendships_of ON people_friendships (asked);
  CREATE TRIGGER people_friendships_over AFTER DELETE ON people_friendships BEGIN
    DELETE FROM notices WHERE about = old.asker || ' ' || old.asked AND about <> '';
  END;
  -- Wherever somebody is blocked: in a chat, or at their name.
  CREATE TRIGGER people_blocked AFTER INSERT ON chat_blocks BEGIN
    DELETE FROM people_friendships WHERE asker = substr(new.owner, 3) AND asked = substr(new.target, 3);
    DELETE FROM people_friendships WHERE asker = substr(new.target, 3) AND asked = substr(new.owner, 3);
  END;

  CREATE TABLE people_posts (
    number INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE,
    author TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    audience TEXT NOT NULL, body TEXT NOT NULL,
    -- A list of ids, in their order.
    files TEXT NOT NULL DEFAULT '[]',
    -- What it shares.
    kind TEXT, target TEXT,
    created INTEGER NOT NULL, edited INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX people_posts_of ON people_posts (author, number);
  CREATE TRIGGER people_posts_gone AFTER DELETE ON people_posts BEGIN
    DELETE FROM layer_ratings WHERE kind = 'profile-post' AND target = old.id;
  END;

  CREATE TABLE people_comments (
    number INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE,
    post TEXT NOT NULL REFERENCES people_posts (id) ON DELETE CASCADE,
    author TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    body TEXT NOT NULL, moderator INTEGER NOT NULL DEFAULT 0,
    created INTEGER NOT NULL, edited INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX people_comments_on ON people_comments (post, number);
  CREATE INDEX people_comments_of ON people_comments (author, created);
  CREATE TRIGGER people_comments_gone AFTER DELETE ON people_comments BEGIN
    DELETE FROM notices WHERE about = old.id AND about <> '';
  END;

  -- What was shared, for good: sent again, it changes nothing.
  CREATE TABLE people_requests (
    account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, request TEXT NOT NULL, post TEXT NOT NULL,
    PRIMARY KEY (account, request)
  ) WITHOUT ROWID;

  -- Who wants to read of new versions.
  CREATE TABLE people_release_mail (
    account TEXT PRIMARY KEY REFERENCES accounts ON DELETE CASCADE
  ) WITHOUT ROWID;`,
  // All subjects share one memory of what requests made.
  `INSERT OR IGNORE INTO made_before (account, request, made) SELECT account, request, post FROM people_requests;
  DROP TABLE people_requests;`,
  // A click that blocks somebody by mistake costs no friendship: it comes back with the last block between them.
  `ALTER TABLE people_friendships ADD COLUMN aside INTEGER NOT NULL DEFAULT 0;
  DROP TRIGGER people_blocked;
  CREATE TRIGGER people_blocked AFTER INSERT ON chat_blocks BEGIN
    DELETE FROM people_friendships WHERE NOT accepted AND (
      (asker = substr(new.owner, 3) AND asked = substr(new.target, 3))
      OR (asker = substr(new.target, 3) AND asked = substr(new.owner, 3)));
    UPDATE people_friendships SET aside = 1 WHERE (asker = substr(new.owner, 3) AND asked = substr(new.target, 3))
      OR (asker = substr(new.target, 3) AND asked = substr(new.owner, 3));
  END;
  CREATE TRIGGER people_unblocked AFTER DELETE ON chat_blocks
  WHEN NOT EXISTS (SELECT 1 FROM chat_blocks WHERE owner = old.target AND target = old.owner) BEGIN
    UPDATE people_friendships SET aside = 0 WHERE (asker = substr(old.owner, 3) AND asked = substr(old.target, 3))
      OR (asker = substr(old.target, 3) AND asked = substr(old.owner, 3));
  END;`,
  // These indexes are for anyone who looks through all that is public, the newest first.
  `CREATE INDEX people_posts_newest ON people_posts (created, id) WHERE audience = 'public';
  CREATE INDEX people_comments_newest ON people_comments (created, id);`,
  "ALTER TABLE people_release_mail ADD COLUMN language TEXT NOT NULL DEFAULT 'de'",
  // A post that shared an account that has gone names nobody any more.
  `CREATE INDEX people_posts_about ON people_posts (target) WHERE kind IN ('user', 'rating-user');
  CREATE TRIGGER people_posts_forgotten AFTER DELETE ON accounts BEGIN
    UPDATE people_posts SET target = '' WHERE kind IN ('user', 'rating-user') AND target = old.id;
  END;
  UPDATE people_posts SET target = '' WHERE kind IN ('user', 'rating-user') AND target NOT IN (SELECT id FROM accounts);`,
];

export const migratePeople = (database: DatabaseSync): void => migrate(database, 'people', STEPS);
