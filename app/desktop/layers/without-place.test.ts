import assert from 'node:assert/strict';
import { test } from 'node:test';
import { crc32, deflateSync } from 'node:zlib';
import { withoutPlace } from './without-place.ts';

/** The notes of a photo that was held upright, and taken at a place whose numbers lie behind the lists. */
function notes(little: boolean, hasPlace: boolean): Buffer {
  const short = (value: number) => (little ? [value, value >> 8] : [value >> 8, value]);
  const long = (value: number) => (little ? [...short(value), 0, 0] : [0, 0, ...short(value)]);
  const head = [...Buffer.from(little ? 'II' : 'MM'), ...short(42), ...long(8)];
  const turned = [...short(0x0112), ...short(3), ...long(1), ...short(6), 0, 0];
  const first = [...short(2), ...turned, ...short(0x8825), ...short(4), ...long(1), ...long(38), ...long(0)];
  const north = [...short(1), ...short(2), ...long(2), ...Buffer.from('N\0\0\0')];
  const degrees = [...short(2), ...short(5), ...long(3), ...long(68)];
  const place = Buffer.from([...short(2), ...north, ...degrees, ...long(0), ...Buffer.alloc(24, 7)]);
  return Buffer.concat([Buffer.from('Exif\0\0'), Buffer.from([...head, ...first]), hasPlace ? place : place.fill(0)]);
}
const words = (place: string) => Buffer.from(`http://ns.adobe.com/xap/1.0/\0<a ${place} b="1"/>`);
const photo = (...all: readonly Buffer[]) =>
  Buffer.concat([
    Buffer.from('ffd8', 'hex'),
    ...all.flatMap((note) => [Buffer.from([0xff, 0xe1, (note.length + 2) >> 8, note.length + 2]), note]),
    Buffer.from('ffda', 'hex'),
    Buffer.alloc(300_000, 'picture'),
  ]);
type Section = readonly [name: string, content: Buffer];
/** The picture comes first, so that the notes lie across the border of two parts. */
const PICTURE_FIRST = Buffer.alloc(5 * 65_536 - 150, 'picture');
const png = (...all: readonly Section[]) =>
  Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    ...([['IDAT', PICTURE_FIRST], ...all, ['IEND', Buffer.alloc(0)]] as readonly Section[]).map(([name, content]) => {
      const section = Buffer.concat([Buffer.alloc(4), Buffer.from(name), content, Buffer.alloc(4)]);
      section.writeUInt32BE(content.length);
      section.writeUInt32BE(crc32(section.subarray(4, -4)), section.length - 4);
      return section;
    }),
  ]);
const webp = (...all: readonly Section[]) =>
  Buffer.concat([
    Buffer.from('RIFF\0\0\0\0WEBP'),
    ...([['VP8X', PICTURE_FIRST], ...all] as readonly Section[]).map(([name, content]) => {
      const section = Buffer.concat([Buffer.from(name), Buffer.alloc(4), content, Buffer.alloc(content.length % 2)]);
      section.writeUInt32LE(content.length, 4);
      return section;
    }),
  ]);
/** Some programs keep all notes of a photo like this. */
const raw = Buffer.concat([Buffer.from('Raw profile type exif\0\0'), deflateSync('\nexif\n 8\n4578696600')]);

/** The place lies across the border of two parts. */
const film = (place: string) =>
  Buffer.concat([
    Buffer.from('\0\0\0\x18ftypmp42'),
    Buffer.alloc(5 * 65_536 - 28, 'film'),
    Buffer.from(`\xa9xyz\0\x12\x15\xc7${place}/`, 'latin1'),
    Buffer.alloc(100_000, 'film'),
  ]);

async function sent(file: Buffer): Promise<Buffer> {
  async function* parts() {
    for (let at = 0; at < file.length; at += 65_536) yield file.subarray(at, at + 65_536);
  }
  const all: Uint8Array[] = [];
  for await (const part of withoutPlace(parts())) all.push(part);
  return Buffer.concat(all);
}

test('a photo or a film goes out without the place where it was taken, and is otherwise the same', async () => {
  const place = 'exif:GPSLatitude="50,57.1N"';
  const cut = photo(notes(true, true)).subarray(0, 60);
  for (const [file, expected] of [
    [photo(notes(true, true)), photo(notes(true, false))],
    [photo(notes(false, true), words(place)), photo(notes(false, false), words(' '.repeat(place.length)))],
    [photo(), photo()],
    [film('+50.9515+013.9301'), film(' '.repeat(17))],
    [Buffer.concat([photo(), film('+50.9515+013.9301')]), Buffer.concat([photo(), film(' '.repeat(17))])],
    [png(['eXIf', notes(true, true).subarray(6)]), png(['eXIf', notes(true, false).subarray(6)])],
    [png(['zTXt', raw]), png(['tEXt', Buffer.from('Comment\0'.padEnd(raw.length))])],
    [
      webp(['EXIF', notes(false, true)], ['XMP ', words(place)]),
      webp(['EXIF', notes(false, false)], ['XMP ', words(' '.repeat(place.length))]),
    ],
    [cut, cut],
    [Buffer.from('GIF89a'), Buffer.from('GIF89a')],
  ] as const) {
    const before = Buffer.from(file);
    assert.ok((await sent(file)).equals(expected));
    assert.ok(file.equals(before), 'its owner keeps it as it was');
  }
});
