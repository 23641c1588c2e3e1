import assert from 'node:assert/strict';
import fs from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { afterEach, beforeEach, test } from 'node:test';
import { sha256 } from '../../../platform/files/digest.ts';
import type { HttpStream } from '../../../platform/network/client.ts';
import { installerArchive } from '../../../product-server/installer-archive.ts';
import { verifyZip } from './archive-proof.ts';
import { download } from './installer-archive.ts';
import type { UpdateItem } from './release-feed.ts';

let directory = '';
let archive: Buffer;
let item: UpdateItem;
beforeEach(async () => {
  directory = fs.mkdtempSync(join(tmpdir(), 'archive-'));
  const installer = Buffer.concat([Buffer.from('MZ'), Buffer.alloc(1_000_000, 'installer')]);
  const file = join(directory, 'setup');
  fs.writeFileSync(file, installer);
  archive = await buffer(installerArchive(file, installer.length));
  fs.rmSync(file);
  const { length: size } = installer;
  item = {
    schema: 1,
    platform: 'win32',
    arch: 'x64',
    version: '1.9.1',
    build: 7,
    size,
    sha256: sha256(installer),
    url: '',
  };
});
afterEach(() => fs.rmSync(directory, { recursive: true, force: true }));

const files = () => fs.readdirSync(directory).sort();
const save = (change: { status?: number; body?: Buffer; latest?: () => UpdateItem; free?: number } = {}) => {
  const { status = 200, body = archive, latest = () => item, free = 1e9 } = change;
  async function* parts() {
    for (let at = 0; at < body.length; at += 65_536) yield body.subarray(at, at + 65_536);
  }
  const answer: HttpStream = { status, headers: {}, parts: parts(), cancel() {} };
  return download({ directory, latest: async () => latest(), transfer: async () => answer, free });
};

test('a proven archive gets its name once, and nobody else’s', async () => {
  const { fileName, reused, bytes, sha256: digest } = await save();
  assert.deepEqual([fileName, reused, bytes], ['Tivora-Installer-1.9.1-7.zip', false, item.size + 130]);
  assert.equal(digest, sha256(archive));
  assert.deepEqual(files(), [fileName]);
  assert.equal((await save({ status: 500 })).reused, true);
  fs.writeFileSync(join(directory, fileName), 'mine');
  const beside = await save();
  assert.match(beside.fileName, /^Tivora-Installer-1\.9\.1-7-[0-9a-f]{8}\.zip$/);
  assert.equal(fs.readFileSync(join(directory, fileName), 'utf8'), 'mine');
});

test('what a killed app left goes with the next archive, and nothing else does', async () => {
  const part = (digit: number) => `.tivora-installer-${String(digit).repeat(8)}-0000-4000-8000-000000000000.part`;
  const put = (name: string, minutesAgo: number) => {
    const time = new Date(Date.now() - minutesAgo * 60_000);
    fs.writeFileSync(join(directory, name), 'PK');
    fs.utimesSync(join(directory, name), time, time);
  };
  const [left, written, folder, mine] = [part(1), part(2), part(3), '.tivora-installer-mine.part'];
  put(left, 20);
  put(written, 1);
  put(mine, 20);
  fs.mkdirSync(join(directory, folder));
  const { fileName } = await save();
  assert.deepEqual(files(), [written, folder, mine, fileName].sort());
});

test('what isn’t the published installer is never saved', async () => {
  const changed = (at: number) => {
    const bytes = Buffer.from(archive);
    bytes.writeUInt8((bytes[at] ?? 0) ^ 8, at);
    return bytes;
  };
  const newer = [item, { ...item, build: 8 }];
  const entry = 46 + item.size;
  for (const [change, problem] of [
    [{ status: 404 }, /nicht erreichbar/],
    [{ body: archive.subarray(0, -1) }, /einzelne Installationspaket/],
    [{ body: changed(archive.length - 14) }, /einzelne Installationspaket/],
    [{ body: changed(entry + 10) }, /Unzulässiger/],
    [{ body: changed(8) }, /unvollständig/],
    [{ body: changed(500_000) }, /frisch signierten/],
    [{ latest: () => newer.shift() as UpdateItem }, /neue Version/],
    // With so little left, drafts could not be saved any more.
    [{ free: item.size + 1_000_000 }, /zu wenig Speicherplatz/],
  ] as const) {
    await assert.rejects(save(change), problem);
    assert.deepEqual(files(), []);
  }
  await assert.rejects(verifyZip(join(directory, 'none'), item));
});
