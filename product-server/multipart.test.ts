import assert from 'node:assert/strict';
import { test } from 'node:test';
import { readForm } from './multipart.ts';

test('a file arrives as it was, however its form is cut on the way', async () => {
  const file = '\r\n--Tivor\r\n-\r\n\r\r\n--';
  const text =
    '--Tivora\r\nContent-Disposition: form-data; name="title"\r\n\r\nRote\r\nSchuhe ä\r\n' +
    `--Tivora\r\nContent-Disposition: form-data; name="file"; filename="a.png"\r\nX: y\r\n\r\n${file}\r\n--Tivora--\r\n`;
  const bytes = Buffer.from(text);
  const read = async (size: number, end = bytes.length) => {
    async function* body() {
      for (let at = 0; at < end; at += size) yield bytes.subarray(at, Math.min(at + size, end));
    }
    const form = await readForm(body(), 'multipart/form-data; boundary=Tivora');
    const parts: Buffer[] = [];
    for await (const part of form.file) parts.push(part);
    return { ...form, file: Buffer.concat(parts).toString() };
  };
  for (const size of [1, 2, 3, 7, 11, 1000]) {
    assert.deepEqual(await read(size), { fields: { title: 'Rote\r\nSchuhe ä' }, fileName: 'a.png', file }, `${size}`);
  }
  await assert.rejects(read(1000, bytes.length - 13), /Ungültiger Upload/);
  await assert.rejects(read(1000, 60), /Ungültiger Upload/);
});
