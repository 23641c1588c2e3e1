import assert from 'node:assert/strict';
import { test } from 'node:test';
import { attachmentType } from './attachment-type.ts';

/** An archive with one empty file of this name. */
function archive(name: string): Buffer {
  const local = Buffer.alloc(30 + name.length);
  local.write('PK\x03\x04', 'latin1');
  local.write(name, 30);
  const listed = Buffer.alloc(46 + name.length);
  listed.write('PK\x01\x02', 'latin1');
  listed.write(name, 46);
  const end = Buffer.alloc(22);
  end.write('PK\x05\x06', 'latin1');
  end.writeUInt32LE(listed.length, 12);
  end.writeUInt32LE(local.length, 16);
  return Buffer.concat([local, listed, end]);
}
const webm = (codec: string) => Buffer.from(`\x1aE\xdf\xa3....webm${'.'.repeat(80)}${codec}`, 'latin1');

test('a file is what its bytes say', async () => {
  for (const [name, content, expected] of [
    ['a.webm', webm('A_OPUS'), 'audio/webm'],
    ['a.webm', webm('V_VP9 A_OPUS'), 'video/webm'],
    ['a.docx', archive('word/document.xml'), /wordprocessingml/],
    ['a.docx', archive('xl/workbook.xml'), /spreadsheetml/],
    ['a.docx', archive('setup.exe'), undefined],
    ['a.docx', Buffer.from('PK\x03\x04'), undefined],
    ['a.png', Buffer.from('%PDF-1.7'), 'application/pdf'],
    ['a.txt', Buffer.from('Grüße\n'), 'text/plain'],
    ['a.txt', Buffer.from('MZ\0\0'), undefined],
    ['a.html', Buffer.from('<script>'), undefined],
  ] as const) {
    const read = async (at: number, length: number) => content.subarray(at, at + length);
    const type = await attachmentType(name, content.length, read);
    if (expected instanceof RegExp) assert.match(String(type), expected);
    else assert.equal(type, expected, `${name} ${content.subarray(0, 20)}`);
  }
});
