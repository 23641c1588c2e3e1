import assert from 'node:assert/strict';
import { randomBytes } from 'node:crypto';
import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { test } from 'node:test';
import { changes, killedAt } from '../../platform/files/killed-writer.ts';
import { temporary } from '../../tests/temporary.ts';
import { newId } from '../new-id.ts';
import { openStorage, UnusableDatabase } from '../storage.ts';
import { type CaptureHost, capture, NoRoom } from './capture.ts';
import { check } from './check.ts';
import { chunkAt, sumOf } from './chunks.ts';
import { DATABASE, manifestsIn, readManifest } from './manifests.ts';
import { CannotRestore, restore } from './restore.ts';

const PLENTY: CaptureHost = {
  mayGoOn() {},
  room: async () => 1e12,
  holding: (work) => work(),
  told() {},
};

/** A server's folder: a database that names files, and these. */
function layServer(files = 3) {
  const folder = temporary();
  mkdirSync(join(folder, 'files'));
  const database = new DatabaseSync(join(folder, DATABASE));
  database.exec(`PRAGMA journal_mode = WAL; CREATE TABLE layer_files (id TEXT PRIMARY KEY);
    CREATE TABLE protected_files (file TEXT PRIMARY KEY); CREATE TABLE notes (text)`);
  function upload(bytes: Uint8Array = randomBytes(5000)): string {
    const id = newId();
    writeFileSync(join(folder, 'files', id), bytes);
    database.prepare('INSERT INTO layer_files VALUES (?)').run(id);
    return id;
  }
  const ids = Array.from({ length: files }, () => upload());
  const place = join(folder, 'backups');
  const back = (id: string) => {
    const target = join(temporary(), 'restored');
    return { target, lost: restore(place, id, target) };
  };
  return { folder, place, database, ids, upload, back };
}

const blocksIn = (place: string) =>
  readdirSync(join(place, 'blocks'), { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ name }) => name);

test('a backup gives back every byte, and the next one writes only what is new', async () => {
  const { folder, place, ids, upload, back, database } = layServer();
  let now = Date.parse('2026-05-04T12:00:00Z');
  const next = () => capture(newId(), folder, PLENTY, () => (now += 1000));
  database.prepare('INSERT INTO notes VALUES (?)').run('Hallo');
  mkdirSync(join(folder, 'pages/one'), { recursive: true });
  writeFileSync(join(folder, 'pages/one/terms.html'), 'old');
  const one = await next();
  const { target, lost } = back(one.id);
  assert.deepEqual(lost, []);
  for (const id of ids) {
    assert.deepEqual(readFileSync(join(target, 'files', id)), readFileSync(join(folder, 'files', id)));
  }
  assert.equal(readFileSync(join(target, 'pages/one/terms.html'), 'utf8'), 'old');
  const copy = new DatabaseSync(join(target, DATABASE));
  assert.deepEqual({ ...copy.prepare('PRAGMA integrity_check').get() }, { integrity_check: 'ok' });
  assert.deepEqual({ ...copy.prepare('SELECT text FROM notes').get() }, { text: 'Hallo' });
  copy.close();

  const before = new Set(blocksIn(place));
  const picture = upload(Buffer.from('new'));
  // Nobody reads again what never changes.
  rmSync(join(folder, 'files', String(ids[0])));
  const two = await next();
  const added = blocksIn(place).filter((name) => !before.has(name));
  // The picture, and the piece of the database that names it.
  assert.equal(added.length, 2);
  assert.deepEqual([two.summary.files, two.summary.missing], [6, 0]);
  assert.equal(readFileSync(join(back(two.id).target, 'files', picture), 'utf8'), 'new');
  assert.deepEqual(
    manifestsIn(place).map(({ id }) => id),
    [two.id, one.id],
  );

  // If somebody removes a list by hand to make room, its chunks go with the next backup.
  rmSync(two.path);
  database.exec(`DELETE FROM layer_files WHERE id = '${picture}'`);
  await next();
  assert.ok(!blocksIn(place).includes(sumOf(Buffer.from('new'))));
});

test('killed at any moment, a backup goes on, and none that counts lacks a block', async () => {
  let moments = 0;
  for (let lived = false; !lived; moments++) {
    const { folder, place, ids, back } = layServer(9);
    const id = newId();
    const { io, gone } = killedAt(moments + 1, changes);
    await capture(id, folder, PLENTY, Date.now, io).catch(() => {});
    lived = gone();
    for (const manifest of manifestsIn(place)) {
      assert.equal(check(place, manifest, () => false).state, 'sound', `killed at step ${moments}`);
    }
    await capture(id, folder, PLENTY);
    assert.equal(manifestsIn(place).length, 1);
    assert.deepEqual(readdirSync(join(back(id).target, 'files')).toSorted(), ids.toSorted());
  }
  assert.ok(moments > 50, `Only ${moments} moments`);
});

test('one changed byte is found, and costs no more than its file', async () => {
  const { folder, place, ids, back } = layServer();
  const backup = await capture(newId(), folder, PLENTY);
  const spoil = (path: string | undefined) => {
    const [block = ''] = readManifest(backup).files.find((file) => file.path === path)?.blocks ?? [];
    const bytes = readFileSync(chunkAt(place, block));
    bytes[100] = (bytes[100] ?? 0) ^ 1;
    writeFileSync(chunkAt(place, block), bytes);
  };
  spoil(`files/${ids[1]}`);
  assert.deepEqual(
    check(place, backup, () => false),
    { state: 'damaged', files: 4, damaged: 1 },
  );
  assert.deepEqual(back(backup.id).lost, [`files/${ids[1]}`]);
  // The next one doesn't rely on what was found to be damaged, and mends the earlier one with it.
  const next = await capture(newId(), folder, PLENTY);
  for (const each of [next, backup]) assert.equal(check(place, each, () => false).state, 'sound');
  spoil(DATABASE);
  const target = join(temporary(), 'broken off');
  assert.throws(() => restore(place, backup.id, target), CannotRestore);
  assert.throws(() => openStorage(join(target, DATABASE)), UnusableDatabase);
  writeFileSync(backup.path, readFileSync(backup.path, 'utf8').replace(`files/${ids[0]}`, '../../secret'));
  assert.equal(check(place, backup, () => false).state, 'damaged');
});

test('what is damaged in any backup is written anew from the server, and named where that has it no longer', async () => {
  const MONTH = 2_592_000_000;
  const flip = (path: string) => {
    const bytes = readFileSync(path);
    bytes[100] = (bytes[100] ?? 0) ^ 1;
    writeFileSync(path, bytes);
  };
  const cut = (path: string) => truncateSync(path, 700);
  for (const [name, of, damage, later] of [
    ['a changed database', DATABASE, flip, 0],
    ['a cut database', DATABASE, cut, 0],
    ['a cut file', 'files/', cut, 0],
    ['a missing file', 'files/', rmSync, 0],
    ['a file that changed within the last month', 'files/', flip, MONTH],
  ] as const) {
    for (const isThere of [true, false]) {
      const { folder, place, database, back } = layServer();
      const first = await capture(newId(), folder, PLENTY);
      const [file] = readManifest(first).files.filter(({ path }) => path.startsWith(of));
      damage(chunkAt(place, file?.blocks[0] ?? ''));
      if (!isThere) {
        rmSync(join(folder, 'files'), { recursive: true });
        database.exec(`PRAGMA user_version = 7; DELETE FROM layer_files`);
      }
      const next = await capture(newId(), folder, PLENTY, () => Date.now() + (isThere ? later : MONTH));
      const lost = { backups: next.lost.backups.map(({ id }) => id), files: [...next.lost.files.keys()] };
      const isWhole = isThere || of === DATABASE;
      assert.deepEqual(lost.files, isWhole ? [] : [file?.path], name);
      assert.deepEqual(lost.backups, isThere || of !== DATABASE ? [] : [first.id], name);
      assert.deepEqual(back(next.id).lost, [], name);
      if (isThere) assert.equal(check(place, first, () => false).state, 'sound', name);
    }
  }
});

test('while nobody can read which backups there are, none of them loses a block', async () => {
  const { folder, place, ids, database } = layServer();
  const backup = await capture(newId(), folder, PLENTY);
  rmSync(join(folder, 'files', String(ids[0])));
  database.exec('DELETE FROM layer_files');
  const lists = join(place, 'manifests');
  renameSync(lists, `${lists}-away`);
  writeFileSync(lists, 'no folder');
  await assert.rejects(capture(newId(), folder, PLENTY));
  rmSync(lists);
  renameSync(`${lists}-away`, lists);
  assert.equal(check(place, backup, () => false).state, 'sound');
});

test('a backup ends before it takes the last room', async () => {
  const { folder, place } = layServer(12);
  await assert.rejects(capture(newId(), folder, { ...PLENTY, room: async () => 50_000 }), NoRoom);
  const written = blocksIn(place);
  assert.deepEqual([manifestsIn(place), written.length], [[], 10]);
});
