import assert from 'node:assert/strict';
import { mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { test } from 'node:test';
import { OFFICIAL_CHAT } from '../app/shared/build-settings.ts';
import { createFetch } from '../platform/network/client.ts';
import { layAccount } from '../tests/accounts.ts';
import { temporary } from '../tests/temporary.ts';
import { settled } from '../tests/waiting.ts';
import { startProductServer } from './server.ts';
import { isFull, isShared, openStorage } from './storage.ts';

test('without space for what the threads share it starts, reads, and says what is the matter', async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'storage-'));
  t.after(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'server.sqlite');
  const before = openStorage(file);
  before.database.exec("CREATE TABLE notes (text); INSERT INTO notes VALUES ('kept')");
  assert.equal(isShared(before.database), true);
  await before.close();

  // SQLite can't make this file, as on a full disk.
  symlinkSync(join(folder, 'nowhere/at all'), `${file}-shm`);
  const log = t.mock.method(console, 'error', () => {});
  const { database, read, close } = openStorage(file);
  assert.match(String(log.mock.calls[0]?.arguments[0]), /^The disk is full/);
  // Such a database can't be backed up.
  assert.equal(isShared(database), false);
  assert.equal((await read('SELECT text FROM notes'))[0]?.text, 'kept');
  database.exec('PRAGMA max_page_count = 1');
  const write = () => database.exec(`INSERT INTO notes VALUES ('${'x'.repeat(10_000)}')`);
  assert.throws(write, (error) => isFull(error));
  await close();
});

test('what is deleted is gone from the file, also what an older server left there', async () => {
  const file = join(temporary(), 'server.sqlite');
  const old = new DatabaseSync(file);
  old.exec("CREATE TABLE notes (text); INSERT INTO notes VALUES ('from before'); DELETE FROM notes");
  old.close();
  assert.match(readFileSync(file, 'latin1'), /from before/);
  const { database, close } = openStorage(file);
  database.exec("INSERT INTO notes VALUES ('from now'), ('kept')");
  database.exec("DELETE FROM notes WHERE text = 'from now'");
  await close();
  const [left] = readFileSync(file, 'latin1').match(/from before|from now/) ?? [];
  assert.equal(left, undefined);
});

test('a server that was killed while it cleaned its database starts at once, and cleans it the time after', async () => {
  const file = join(temporary(), 'server.sqlite');
  const old = new DatabaseSync(file);
  old.exec("CREATE TABLE notes (text); INSERT INTO notes VALUES ('from before'); DELETE FROM notes");
  old.exec('PRAGMA user_version = -1');
  old.close();
  for (const isLeft of [true, false]) {
    await openStorage(file).close();
    assert.equal(readFileSync(file, 'latin1').includes('from before'), isLeft);
  }
});

test('without space for its first database it starts all the same, and takes nothing that it could not keep', async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'storage-'));
  t.after(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'server.sqlite');
  // As on a full disk, no byte can be written.
  symlinkSync('/dev/full', file);
  t.mock.method(console, 'error', () => {});
  const { database, ready, read, close } = openStorage(file);
  database.exec('CREATE TABLE notes (text)');
  ready();
  assert.deepEqual(await read('SELECT text FROM notes'), []);
  assert.throws(() => database.exec("INSERT INTO notes VALUES ('lost')"), isFull);
  await close();

  // Folders can't be made either.
  for (const name of ['files', 'certificates']) symlinkSync(join(folder, 'nowhere/at all'), join(folder, name));
  const server = await startProductServer({ dataDir: folder });
  const health = { url: `${OFFICIAL_CHAT}?action=health`, timeout: 60_000, limit: 1000 };
  const fetch = createFetch(server.mapping);
  assert.equal((await fetch(health)).status, 200);
  // Such a server has no accounts, and so can't say that a sign-in has ended.
  const headers = { Authorization: `Bearer ${'0'.repeat(64)}` };
  const asked = { ...health, url: OFFICIAL_CHAT, method: 'POST', headers, body: '{"action":"hello"}' } as const;
  assert.equal((await fetch(asked)).status, 503);
  await server.close();
});

test('a damaged database is left as it is, and the server says which it is and what to do', async (t) => {
  t.mock.method(console, 'error', () => {});
  const whole = temporary();
  const first = await startProductServer({ dataDir: whole });
  for (let count = 0; count < 200; count++) await layAccount(first, `Mira${count}`);
  await first.close();
  const bytes = readFileSync(join(whole, 'server.sqlite'));
  const damages: Readonly<Record<string, (file: string) => void>> = {
    'no database': (file) => writeFileSync(file, 'x'.repeat(10_000)),
    'cut off': (file) => writeFileSync(file, bytes.subarray(0, bytes.length / 2)),
    'nothing left, beside its log': (file) => {
      writeFileSync(file, '');
      writeFileSync(`${file}-wal`, 'what was written last');
    },
    'a hole among the accounts': (file) => {
      const at = bytes.lastIndexOf('mira150@post.example');
      writeFileSync(file, Buffer.from(bytes).fill(0, at - (at % 4096), at - (at % 4096) + 4096));
    },
  };
  for (const [name, damage] of Object.entries(damages)) {
    const dataDir = temporary();
    const file = join(dataDir, 'server.sqlite');
    damage(file);
    const before = readFileSync(file);
    await assert.rejects(startProductServer({ dataDir }), (error: Error) => {
      assert.ok(error.message.includes(file) && error.message.includes('last good copy'), `${name}: ${error.message}`);
      return true;
    });
    assert.deepEqual(readFileSync(file), before, name);
  }
});

test('a quick answer waits for no longer one that was asked for in the same turn', async (t) => {
  const storage = openStorage(join(temporary(), 'server.sqlite'));
  t.after(() => storage.close());
  const long =
    'WITH RECURSIVE numbers (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < 500000) SELECT max(n) FROM numbers';
  // Neither question is new to the thread then.
  await Promise.all([storage.read('SELECT 1'), storage.read(long)]);
  let isOver = false;
  const quick = storage.read('SELECT 1');
  const slow = storage.read(long).then(() => (isOver = true));
  await quick;
  await new Promise(setImmediate);
  assert.equal(isOver, false);
  await slow;
});

test('a long search holds nobody up', async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'storage-'));
  const { read, close } = openStorage(join(folder, 'server.sqlite'));
  t.after(async () => {
    await close();
    rmSync(folder, { recursive: true });
  });
  const long =
    'WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ?) SELECT count(*) AS sum FROM n';
  let searching = true;
  const search = read(long, 1_000_000).finally(() => (searching = false));
  let turns = 0;
  for (; searching; turns++) await settled();
  assert.equal((await search)[0]?.sum, 1_000_000);
  assert.ok(turns > 10, `${turns} turns meanwhile`);
  await assert.rejects(read('no query'), /syntax error/);
});

test('no member waits behind an operator, nor an operator’s list behind another’s search', async (t) => {
  const { read, search, scan, operatorReaders, close } = openStorage(join(temporary(), 'server.sqlite'));
  t.after(close);
  const long = 'WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 3000000) SELECT max(i) FROM n';
  const others = [read, search, scan, operatorReaders.search];
  // By then, each thread has begun.
  await Promise.all([...others, operatorReaders.scan].map((ask) => ask('SELECT 1')));
  let isOver = false;
  const all = operatorReaders.scan(long).then(() => (isOver = true));
  await Promise.all(others.map((ask) => ask('SELECT 1')));
  assert.equal(isOver, false);
  await all;
});
