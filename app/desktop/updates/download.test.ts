import assert from 'node:assert/strict';
import { createHash, generateKeyPairSync, randomBytes } from 'node:crypto';
import fs from 'node:fs';
import { join } from 'node:path';
import { after, beforeEach, test } from 'node:test';
import { createTransfer, HttpError, type HttpStream, type Transfer } from '../../../platform/network/client.ts';
import type { Fault } from '../../../product-server/faults.ts';
import { startProductServer } from '../../../product-server/server.ts';
import { temporary } from '../../../tests/temporary.ts';
import { releaseOf } from '../../../tools/feed.ts';
import { type DownloadStatus, downloadUpdate } from './download.ts';

const SIZE = 1_500_000;
const bytes = randomBytes(SIZE);
const sha256 = createHash('sha256').update(bytes).digest('hex');
const url = 'https://www.ostrilo.example/Tivora-Setup-1.9.1.exe';
const item = { version: '1.9.1', size: SIZE, sha256, url };

const { privateKey } = generateKeyPairSync('ed25519');
const source = join(temporary(), 'installer.exe');
fs.writeFileSync(source, bytes);
const server = await startProductServer({ dataDir: temporary() });
server.publish(releaseOf(source, privateKey, { version: '1.9.1', build: 2_026_122_302 }));
after(server.close);
const transfer = createTransfer(server.mapping);

let folder = '';
let target = '';
let partial = '';
let statuses: DownloadStatus[] = [];
beforeEach(() => {
  folder = temporary();
  target = join(folder, 'Tivora-Setup-1.9.1.exe');
  partial = `${target}.${sha256}.part`;
  statuses = [];
});
const load = (through: Transfer = transfer) =>
  downloadUpdate(item, folder, { transfer: through, onStatus: (status) => statuses.push(status) });
/** From which byte on each request asked. */
const startOffsets = () => statuses.filter(({ phase }) => phase === 'connecting').map(({ bytesDone }) => bytesDone);
const isInstaller = () => fs.readFileSync(target).equals(bytes);

test('an installer is loaded whole, and proven again without the network', async () => {
  assert.equal(await load(), target);
  assert.ok(isInstaller());
  assert.deepEqual(fs.readdirSync(folder), ['Tivora-Setup-1.9.1.exe']);
  const percents = statuses.map(({ percent }) => percent);
  assert.deepEqual(
    percents,
    percents.toSorted((one, other) => one - other),
  );
  assert.deepEqual([percents.at(-2), statuses.at(-1)?.phase, percents.at(-1)], [99, 'ready', 100]);
  statuses = [];
  await load(() => assert.fail('It lies there already'));
  assert.deepEqual(startOffsets(), []);
});

test('an update never takes the last of a disk: drafts could not be saved any more', async () => {
  const fullDisk = { transfer: () => assert.fail('It would fill the disk'), free: SIZE + 1_000_000 };
  await assert.rejects(downloadUpdate(item, folder, fullDisk), /zu wenig Speicherplatz/);
  assert.deepEqual(fs.readdirSync(folder), []);
});

test('whatever the server and the disk do, only the signed bytes get the installer’s name', async () => {
  const half = bytes.subarray(0, 600_000);
  const damaged = Buffer.from(half);
  damaged[77] = (damaged[77] ?? 0) ^ 1;
  const wrong = Buffer.alloc(SIZE, 7);
  const unfit = /keine passende Datei/;
  const cases: {
    name: string;
    target?: Buffer;
    partial?: Buffer;
    fault?: Fault;
    asks: readonly number[];
    fails?: RegExp;
    keeps?: number;
  }[] = [
    { name: 'half of it', partial: half, asks: [600_000] },
    { name: 'a damaged half', partial: damaged, asks: [600_000, 0] },
    { name: 'all of it', partial: bytes, asks: [] },
    { name: 'as much, but wrong', partial: wrong, asks: [0] },
    { name: 'too much', partial: Buffer.alloc(SIZE + 1), asks: [0] },
    { name: 'an altered installer', target: wrong, asks: [0] },
    { name: 'no ranges', partial: half, fault: { kind: 'whole' }, asks: [600_000] },
    {
      name: 'compressed',
      partial: half,
      fault: { kind: 'compressed' },
      asks: [600_000, 0],
      fails: unfit,
      keeps: 600_000,
    },
    { name: 'a wrong length', fault: { kind: 'too-long' }, asks: [0], fails: unfit },
    {
      name: 'no server',
      partial: half,
      fault: { kind: 'status', status: 503 },
      asks: [600_000],
      fails: unfit,
      keeps: 600_000,
    },
    { name: 'a redirect', fault: { kind: 'redirect', to: 'https://other.example/' }, asks: [0], fails: unfit },
  ];
  for (const { name, fault, fails, keeps, ...there } of cases) {
    fs.rmSync(folder, { recursive: true });
    fs.mkdirSync(folder);
    statuses = [];
    if (there.target) fs.writeFileSync(target, there.target);
    if (there.partial) fs.writeFileSync(partial, there.partial);
    server.fail('/Tivora-Setup-1.9.1.exe', fault);
    if (fails) await assert.rejects(load(), fails, name);
    else await load();
    assert.deepEqual(startOffsets(), there.asks, name);
    assert.equal(fs.existsSync(target) && isInstaller(), !fails, name);
    assert.equal(fs.statSync(partial, { throwIfNoEntry: false })?.size, keeps, name);
  }
});

test('a download that is cut off goes on where it was', async () => {
  server.fail('/Tivora-Setup-1.9.1.exe', { kind: 'broken', after: 700_000 });
  await assert.rejects(load(), /unterbrochen/);
  server.fail('/Tivora-Setup-1.9.1.exe');
  const { size } = fs.statSync(partial);
  assert.ok(size > 0 && size <= 700_000);
  statuses = [];
  await load();
  assert.deepEqual([startOffsets(), isInstaller()], [[size], true]);
});

test('files with another name, and links, are no installers', async () => {
  const other = join(folder, 'other');
  fs.writeFileSync(other, bytes);
  for (const path of [target, partial]) {
    for (const link of [fs.linkSync, fs.symlinkSync]) {
      link(other, path);
      await assert.rejects(load(), /keine sichere lokale Datei/);
      fs.rmSync(path);
    }
  }
  assert.ok(fs.readFileSync(other).equals(bytes));
});

test('on a slow line it asks for the rest as long as bytes come', async () => {
  const ranges: (string | undefined)[] = [];
  /** Gives 600 000 bytes each time, until the time is over. */
  const slow: Transfer = async ({ headers = {} }) => {
    ranges.push(headers.Range);
    const start = Number(/\d+/.exec(headers.Range ?? '')?.[0] ?? 0);
    const range = start ? { 'content-range': `bytes ${start}-${SIZE - 1}/${SIZE}` } : {};
    async function* parts() {
      yield bytes.subarray(start, start + 600_000);
      if (start + 600_000 < SIZE) throw new HttpError('timeout');
    }
    return { status: start ? 206 : 200, headers: range as Record<string, string>, parts: parts(), cancel() {} };
  };
  await load(slow);
  assert.deepEqual(ranges, [undefined, 'bytes=600000-', 'bytes=1200000-']);
  fs.rmSync(target);
  // Between two passes the app looks whether the release is still the newest.
  ranges.length = 0;
  await assert.rejects(downloadUpdate(item, folder, { transfer: slow, isNewest: async () => false }), /unterbrochen/);
  assert.equal(ranges.length, 1);
  const nothing = { [Symbol.asyncIterator]: () => ({ next: () => Promise.reject(new HttpError('timeout')) }) };
  const dead = async (): Promise<HttpStream> => ({ status: 200, headers: {}, parts: nothing, cancel() {} });
  await assert.rejects(load(dead), /timeout/);
});

test('a server that gives a byte now and then holds nobody up', async () => {
  async function* parts() {
    yield bytes.subarray(0, 100);
    throw new HttpError('timeout');
  }
  await assert.rejects(
    load(async () => ({ status: 200, headers: {}, parts: parts(), cancel() {} })),
    /timeout/,
  );
  assert.equal(fs.statSync(partial).size, 100);
});

test('only the file that was proven gets the installer’s name, and no other that took its place', async () => {
  async function* parts() {
    yield bytes;
    fs.rmSync(partial);
    fs.writeFileSync(partial, Buffer.alloc(SIZE, 7));
  }
  await assert.rejects(
    load(async () => ({ status: 200, headers: {}, parts: parts(), cancel() {} })),
    /während der Prüfung geändert/,
  );
  assert.equal(fs.existsSync(target), false);
  await load();
  assert.ok(isInstaller());
});
