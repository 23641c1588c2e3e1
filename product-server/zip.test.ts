import assert from 'node:assert/strict';
import { buffer } from 'node:stream/consumers';
import { test } from 'node:test';
import { unzip, type ZipEntry, zip, zipLength } from './zip.ts';

const entry = (name: string, text = name): ZipEntry => {
  const bytes = Buffer.from(text);
  return { name, size: bytes.length, read: () => [bytes.subarray(0, 2), bytes.subarray(2)] };
};

test('several files come out as they went in, and their order changes no byte', async () => {
  const entries = [entry('pages/über.html', 'Grüße'), entry('a.txt'), entry('pages/empty', '')];
  const archive = await buffer(zip(entries));
  const found = Array.from(unzip(archive), ([name, bytes]) => [name, bytes.toString()]);
  assert.deepEqual(found, [
    ['a.txt', 'a.txt'],
    ['pages/empty', ''],
    ['pages/über.html', 'Grüße'],
  ]);
  assert.equal(zipLength(entries), archive.length);
  assert.deepEqual(await buffer(zip(entries.reverse())), archive);
});

test('a file that changes while it is packed breaks the archive off', async () => {
  let reads = 0;
  const log: ZipEntry = { name: 'log', size: 1, read: () => [Buffer.from(String(reads++))] };
  await assert.rejects(buffer(zip([log])), /log changed/);
});
