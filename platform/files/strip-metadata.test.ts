import assert from 'node:assert/strict';
import { test } from 'node:test';
import { crc32 } from 'node:zlib';
import { stripMetadata } from './strip-metadata.ts';

/** A piece of a file as it is sent, and as it arrives. */
type Piece = readonly [sent: Buffer, arrives: Buffer];
const bytes = (hex: string) => Buffer.from(hex.replaceAll(' ', ''), 'hex');
const latin1 = (text: string) => Buffer.from(text, 'latin1');
const empty = ({ length }: { readonly length: number }) => Buffer.alloc(length);
const stays = (text: string): Piece => [latin1(text), latin1(text)];
const goes = (text: string): Piece => [latin1(text), empty(text)];
const joined = (pieces: readonly Piece[]): Piece => [
  Buffer.concat(pieces.map(([sent]) => sent)),
  Buffer.concat(pieces.map(([, arrives]) => arrives)),
];

type Write = (name: string, content: Buffer) => Buffer;
const sections = (write: Write, emptyName?: string) => ({
  keeps: (name: string, ...content: readonly Piece[]): Piece => {
    const [sent, arrives] = joined(content);
    return [write(name, sent), write(name, arrives)];
  },
  empties: (name: string, content: string): Piece => [
    write(name, latin1(content)),
    write(emptyName ?? name, empty(content)),
  ],
});
const length = (method: 'writeUInt16BE' | 'writeUInt32BE' | 'writeUInt32LE', value: number) => {
  const number = Buffer.alloc(method === 'writeUInt16BE' ? 2 : 4);
  number[method](value);
  return number;
};
const jpeg = sections((mark, content) =>
  Buffer.concat([latin1(`\xff${mark}`), length('writeUInt16BE', content.length + 2), content]),
);
const png = sections((name, content) => {
  const section = Buffer.concat([latin1(name), content]);
  return Buffer.concat([length('writeUInt32BE', content.length), section, length('writeUInt32BE', crc32(section))]);
}, 'voId');
const webp = sections((name, content) =>
  Buffer.concat([
    latin1(name),
    length('writeUInt32LE', content.length),
    content,
    empty({ length: content.length % 2 }),
  ]),
);
const mp4 = sections(
  (name, content) => Buffer.concat([length('writeUInt32BE', content.length + 8), latin1(name), content]),
  'free',
);

/** What a camera notes: its owner, and that it was held upright. A small copy of the picture follows. */
const notes = (order: 'II' | 'MM'): Piece => {
  const lists = {
    II: '49492a00 08000000 0200 3b01 0200 05000000 26000000 1201 0300 01000000 06000000 00000000',
    MM: '4d4d002a 00000008 0002 013b 0002 00000005 00000026 0112 0003 00000001 00060000 00000000',
  };
  const sent = Buffer.concat([bytes(lists[order]), latin1('Mira\0'), Buffer.alloc(300, 'copy')]);
  const upright = bytes('4d4d002a 00000008 0001 0112 0003 00000001 00060000 00000000');
  return [sent, Buffer.concat([upright, empty({ length: sent.length - upright.length })])];
};

/** Notes of a program, which never knew how the camera was held. */
const sideless = (): Piece => {
  const sent = Buffer.concat([bytes('49492a00 08000000 0100 3101 0200 05000000 1a000000 00000000'), latin1('Mira\0')]);
  const upright = bytes('4d4d002a 00000008 0001 0112 0003 00000001 00010000 00000000');
  return [sent, Buffer.concat([upright, empty({ length: sent.length - upright.length })])];
};

async function strip(sent: Buffer, size: number, how?: Parameters<typeof stripMetadata>[1]): Promise<string> {
  async function* parts() {
    for (let at = 0; at < sent.length; at += size) yield sent.subarray(at, at + size);
  }
  const arrived: Uint8Array[] = [];
  for await (const part of stripMetadata(parts(), how)) arrived.push(part);
  return Buffer.concat(arrived).toString('latin1');
}

test('a picture goes out with what it needs to be shown, and without whatever else was noted', async () => {
  for (const [what, ...pieces] of [
    [
      'a photo, whose picture comes in two rounds',
      stays('\xff\xd8'),
      jpeg.keeps('\xe0', stays('JFIF\0\x01\x02\x01\0\x48\0\x48\x01\x01'), goes('rgb')),
      jpeg.keeps('\xe1', stays('Exif\0\0'), notes('II')),
      jpeg.keeps('\xe1', stays('Exif\0\0'), sideless()),
      jpeg.empties('\xe1', 'http://ns.adobe.com/xap/1.0/\0<photoshop:City>Dresden'),
      jpeg.keeps('\xe2', stays('ICC_PROFILE\0\x01\x01colours')),
      jpeg.empties('\xe2', 'MPF\0where other pictures lie'),
      jpeg.empties('\xed', 'Photoshop 3.0\0Dresden'),
      jpeg.keeps('\xee', stays('Adobe\0\x64\0\0\0\0\x02')),
      jpeg.empties('\xfe', 'Mira'),
      [latin1('spilt'), bytes('ffffffffff')],
      jpeg.keeps('\xda', stays('how')),
      stays('first\xff\0round\xff\xd0goes\xff\x01on'),
      jpeg.empties('\xfe', 'Mira'),
      jpeg.keeps('\xda', stays('how')),
      stays('second round\xff\xd9'),
      goes('\0\0\0\x18ftypmp42, a film +50.9515+013.9301/'),
    ],
    [
      'a drawing',
      stays('\x89PNG\r\n\x1a\n'),
      png.keeps('IHDR', stays('how large')),
      png.keeps('iCCP', stays('colours')),
      png.keeps('eXIf', notes('MM')),
      png.empties('eXIf', 'MM\0*damaged'),
      png.empties('iTXt', 'Mira'.repeat(20_000)),
      png.empties('tEXt', 'mxfile\0with notes beside the sheet'),
      png.keeps('IDAT', stays('picture')),
      png.keeps('IEND'),
      goes('what was cut off'),
    ],
    [
      'a moving picture',
      stays('RIFF\0\0\0\0WEBP'),
      webp.keeps('VP8X', stays('how large')),
      webp.keeps('ICCP', stays('colours')),
      webp.keeps('ANMF', stays('where, and when.'), webp.keeps('VP8 ', stays('one')), webp.empties('Mira', 'x')),
      webp.keeps('EXIF', notes('II')),
      webp.keeps('EXIF', sideless()),
      webp.empties('XMP ', 'Dresden'),
    ],
    [
      'a moving picture of the old kind',
      stays('GIF89a\x01\0\x01\0\x80\0\0rgbrgb!\xff\x0bNETSCAPE2.0\x03\x01\0\0\0!\xfe\x04'),
      goes('Mira'),
      stays('\x07'),
      goes('Dresden'),
      stays('\0!\xff\x0b'),
      goes('XMP DataXMP'),
      stays('\0!\xf9\x04time\0,\0\0\0\0\x01\0\x01\0\x80rgbrgb\x02\x07picture\0;'),
      goes('Mira'),
    ],
    [
      'a film',
      mp4.keeps('ftyp', stays('mp42')),
      mp4.keeps(
        'moov',
        mp4.keeps('mvhd', stays('how long')),
        mp4.keeps('trak', mp4.keeps('tkhd', stays('how large')), mp4.empties('meta', 'Mira')),
        mp4.empties('udta', '\xa9xyz+50.9515+013.9301/'),
      ),
      stays(`\0\0\0\x01mdat\0\0\0\0\0\0\x01\x4f${'film'.repeat(50)}`),
      [latin1('+50.9515+013.9301'), latin1(' '.repeat(17))],
      stays(`/${'film'.repeat(25)}\0`),
      mp4.empties('uuid', 'Dresden'),
    ],
    ['a document', stays('%PDF-1.7 by Mira')],
    ['a photo that is cut off', stays('\xff\xd8\xff\xe0\0')],
  ] as const satisfies readonly (readonly [string, ...Piece[]])[]) {
    const [sent, expected] = joined(pieces);
    const before = Buffer.from(sent);
    for (const size of [5, 65_536]) {
      assert.equal(await strip(sent, size), expected.toString('latin1'), `${what}, in parts of ${size}`);
    }
    assert.ok(sent.equals(before), 'its owner keeps it as it was');
  }
});

test('whoever gets a drawing in a conversation can go on drawing', async () => {
  const [sent, expected] = joined([
    stays('\x89PNG\r\n\x1a\n'),
    png.keeps('tEXt', stays('mxfile\0the drawing')),
    png.keeps('zTXt', stays('mxGraphModel\0the drawing')),
    png.keeps('iTXt', stays('application/vnd.excalidraw+json\0the drawing')),
    png.empties('tEXt', 'Author\0mxfile\0Mira'),
    png.keeps('IEND'),
  ]);
  assert.equal(await strip(sent, 5, { keepsSource: true }), expected.toString('latin1'));
});
