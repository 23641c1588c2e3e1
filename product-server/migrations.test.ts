import assert from 'node:assert/strict';
import { globSync, readFileSync } from 'node:fs';
import { join, sep } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { test } from 'node:test';
import type { ChatMessage } from '../app/shared/chat/chat-protocol.ts';
import { systemClock } from '../platform/time/clock.ts';
import { temporary } from '../tests/temporary.ts';
import { migrateAll } from './all-migrations.ts';
import { openMessages } from './chat/messages.ts';
import { ENDPOINTS } from './endpoints.ts';
import { openGround } from './ground.ts';
import { migrate } from './migrations.ts';

test('each database takes the steps it has not taken yet, whole or not at all', () => {
  const database = new DatabaseSync(':memory:');
  const steps = ['CREATE TABLE notes (text)', "INSERT INTO notes VALUES ('kept')"];
  migrate(database, 'notes', steps);
  assert.throws(() => migrate(database, 'notes', [...steps, 'DELETE FROM notes', 'no step']));
  const grown = [...steps, 'ALTER TABLE notes ADD COLUMN author'];
  for (const _ of ['a start', 'the next']) migrate(database, 'notes', grown);
  assert.deepEqual({ ...database.prepare('SELECT * FROM notes').get() }, { text: 'kept', author: null });
});

test('a database from before the steps were counted keeps its messages', async () => {
  const database = new DatabaseSync(':memory:');
  database.exec(`
    CREATE TABLE chat_messages (
      id TEXT PRIMARY KEY, room TEXT NOT NULL, sender TEXT NOT NULL, person TEXT NOT NULL,
      name TEXT NOT NULL, text TEXT NOT NULL, at INTEGER NOT NULL
    );
    CREATE INDEX chat_rooms ON chat_messages (room, at);
    CREATE TABLE chat_blocks (owner TEXT, target TEXT, PRIMARY KEY (owner, target)) WITHOUT ROWID;
    INSERT INTO chat_messages VALUES ('1', 'room', 'mira', 'g:mira', 'Mira', 'Hallo', 5);`);
  migrateAll(database);
  const messages = openMessages({
    database,
    clock: systemClock,
    read: async (sql, ...values) => database.prepare(sql).all(...values),
  });
  messages.add('room', { sender: 'jonas', person: 'g:jonas', name: 'Jonas' }, 'Guten Tag');
  const all = JSON.parse(await messages.latest('room')()) as ChatMessage[];
  assert.deepEqual(
    all.map(({ text }) => text),
    ['Hallo', 'Guten Tag'],
  );
});

/** Triggers say what goes along with a row of another subject. */
test('each subject writes into its own tables, and asks for the rest', () => {
  const files = globSync('**/*.ts', { cwd: import.meta.dirname }).filter((file) => !file.endsWith('.test.ts'));
  const found = (pattern: RegExp) =>
    files.flatMap((file) => {
      const [subject = ''] = file.split(sep);
      const text = readFileSync(join(import.meta.dirname, file), 'utf8');
      return [...text.matchAll(pattern)].map(([, table = '']) => ({ table, subject }));
    });
  const owners = new Map(found(/CREATE TABLE (?:IF NOT EXISTS )?(\w+)/g).map(({ table, subject }) => [table, subject]));
  const writes = found(/prepare\(\s*['"`](?:(?:INSERT|REPLACE)[A-Z ]* INTO|UPDATE(?: OR [A-Z]+)?|DELETE FROM) (\w+)/g);
  assert.ok(writes.length > 50, `Only ${writes.length} writes were found`);
  const foreign = writes.filter(({ table, subject }) => (owners.get(table) ?? subject) !== subject);
  assert.deepEqual(foreign, []);
});

/** These tables have few rows, however many people there are. */
const SMALL = [
  'CONSTANT',
  'conversation_words_from',
  'json_each',
  'help_keys',
  'layer_index_from',
  'layer_stray_files',
  'layer_words_from',
  'monitor_points',
  'operator_given',
  'operator_groups',
  'operator_policy',
  'operator_roles',
  'operator_start_roles',
  'own_notices',
  'page_publications',
  'page_states',
  'pragma_table_info',
  'release_news',
  'restores',
  'service_messages',
  'service_notices',
  'sqlite_schema',
];

test('an index finds what everybody waits for, and what goes with an account', () => {
  const database = new DatabaseSync(':memory:');
  const statements = new Set<string>();
  const prepare = database.prepare.bind(database);
  database.prepare = (sql) => {
    statements.add(sql);
    return prepare(sql);
  };
  const read = () => assert.fail('Nothing is looked up before somebody asks');
  const ground = openGround({
    database,
    read,
    search: read,
    scan: read,
    folder: temporary(),
    clock: systemClock,
    mail: async () => true,
  });
  for (const open of ENDPOINTS) open(ground).close?.();
  ground.connections.close();

  const steps = [...statements].flatMap((sql) =>
    prepare(`EXPLAIN QUERY PLAN ${sql}`)
      .all()
      .map(({ detail }) => ({ sql, step: String(detail) })),
  );
  const slow = steps.filter(({ step }) => {
    const [, whole] = /^SCAN (?:TABLE )?(\w+)/.exec(step) ?? [];
    return whole !== undefined && !SMALL.includes(whole);
  });
  assert.deepEqual(slow, []);

  const followed = prepare(`SELECT refers.name || '.' || "from" AS place FROM sqlite_schema AS refers
    JOIN pragma_foreign_key_list(refers.name) WHERE on_delete <> 'NO ACTION' AND "from" NOT IN (
      SELECT part.name FROM pragma_index_list(refers.name) AS own JOIN pragma_index_info(own.name) AS part
        WHERE seqno = 0)`);
  assert.deepEqual(followed.all(), []);
});
