import assert from 'node:assert/strict';
import { mkdtempSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { OFFICIAL_CHAT } from '../app/shared/build-settings.ts';
import { createFetch } from '../platform/network/client.ts';
import { startProductServer } from './server.ts';
import { isFull, openStorage } from './storage.ts';

test('without space for what the threads share it starts, reads, and says what is the matter', async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'storage-'));
  t.after(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'server.sqlite');
  const before = openStorage(file);
  before.database.exec("CREATE TABLE notes (text); INSERT INTO notes VALUES ('kept')");
  await before.close();

  // This one can't be made, as on a full disk.
  symlinkSync(join(folder, 'nowhere/at all'), `${file}-shm`);
  const log = t.mock.method(console, 'error', () => {});
  const { database, read, close } = openStorage(file);
  assert.match(String(log.mock.calls[0]?.arguments[0]), /^The disk is full/);
  assert.equal((await read('SELECT text FROM notes'))[0]?.text, 'kept');
  database.exec('PRAGMA max_page_count = 1');
  const write = () => database.exec(`INSERT INTO notes VALUES ('${'x'.repeat(10_000)}')`);
  assert.throws(write, (error) => isFull(error));
  await close();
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

  // Nor can folders be made.
  for (const name of ['files', 'certificates']) symlinkSync(join(folder, 'nowhere/at all'), join(folder, name));
  const server = await startProductServer({ dataDir: folder });
  const health = { url: `${OFFICIAL_CHAT}?action=health`, timeout: 5000, limit: 1000 };
  assert.equal((await createFetch(server.mapping)(health)).status, 200);
  await server.close();
});

test('a long search holds nobody up', async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'storage-'));
  const { read, close } = openStorage(join(folder, 'server.sqlite'));
  t.after(async () => {
    await close();
    rmSync(folder, { recursive: true });
  });
  let turns = 0;
  const counting = setInterval(() => turns++, 1);
  const long =
    'WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ?) SELECT count(*) AS sum FROM n';
  assert.equal((await read(long, 1_000_000))[0]?.sum, 1_000_000);
  clearInterval(counting);
  assert.ok(turns > 10, `${turns} turns meanwhile`);
  await assert.rejects(read('no query'), /syntax error/);
});
