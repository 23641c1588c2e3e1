// The Second Layer's tables. What stands in them is public, or says so.

export const STEPS: readonly string[] = [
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
];
