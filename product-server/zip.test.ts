import assert from 'node:assert/strict';
import { buffer } from 'node:stream/consumers';
import { test } from 'node:test';
import { crc32 } from 'node:zlib';
import { type ZipEntry, zip, zipLength } from './zip.ts';

const entry = (name: string, text = name): ZipEntry => {
  const bytes = Buffer.from(text);
  return { name, size: bytes.length, read: () => [bytes.subarray(0, 2), bytes.subarray(2)] };
};

/** What a reader finds who goes by the list at the end. */
function unpack(archive: Buffer): Record<string, string> {
  const found: Record<string, string> = {};
  let at = archive.readUInt32LE(archive.length - 6);
  while (archive.readUInt32LE(at) === 0x02014b50) {
    const [size, path, start] = [
      archive.readUInt32LE(at + 24),
      archive.readUInt16LE(at + 28),
      archive.readUInt32LE(at + 42),
    ];
    const content = start + 30 + archive.readUInt16LE(start + 26) + archive.readUInt16LE(start + 28);
    const bytes = archive.subarray(content, content + size);
    assert.equal(archive.readUInt32LE(at + 16), crc32(bytes));
    found[archive.toString('utf8', at + 46, at + 46 + path)] = bytes.toString();
    at += 46 + path + archive.readUInt16LE(at + 30);
  }
  return found;
}

test('several files come out as they went in, and their order changes no byte', async () => {
  const entries = [entry('pages/über.html', 'Grüße'), entry('a.txt'), entry('pages/empty', '')];
  const archive = await buffer(zip(entries));
  assert.deepEqual(unpack(archive), { 'a.txt': 'a.txt', 'pages/empty': '', 'pages/über.html': 'Grüße' });
  assert.equal(zipLength(entries), archive.length);
  assert.deepEqual(await buffer(zip(entries.reverse())), archive);
});

test('a file that changes while it is packed breaks the archive off', async () => {
  let reads = 0;
  const log: ZipEntry = { name: 'log', size: 1, read: () => [Buffer.from(String(reads++))] };
  await assert.rejects(buffer(zip([log])), /log changed/);
});
