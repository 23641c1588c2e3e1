// How large a picture is when it is shown, from the few bytes that tell.
import { orientationIn } from '../../platform/files/orientation.ts';

export interface PictureSize {
  readonly width: number;
  readonly height: number;
}

/** Gives fewer bytes at the end of the file. */
export type ReadAt = (position: number, length: number) => Promise<Buffer>;

const MOST_SECTIONS = 1000;
/** In bytes: which side is up stands at the beginning of the notes. */
const MOST_NOTES = 65_536;

/** How many bytes the notes before the first frame of an animation may take. */
const GIF_BYTES = 262_144;

const sizeOf = (width: number, height: number) => (width > 0 && height > 0 ? { width, height } : undefined);

/**
 * Gives nothing for films, and for pictures that are damaged. Browsers draw those as well: whatever says here how large
 * a picture is has to be what they go by.
 */
export async function pictureSize(mime: string, read: ReadAt): Promise<PictureSize | undefined> {
  try {
    if (mime === 'image/jpeg') return await jpegSize(read);
    if (mime === 'image/png') return await pngSize(read);
    if (mime === 'image/gif') return gifSize(await read(0, GIF_BYTES));
    return mime === 'image/webp' ? webpSize(await read(0, 30)) : undefined;
  } catch (error) {
    if (error instanceof RangeError) return undefined;
    throw error;
  }
}

/** Where the first frame of an animation is larger than the whole, browsers draw the whole as large as that. */
function gifSize(head: Buffer): PictureSize | undefined {
  const colours = head.readUInt8(10);
  let at = 13 + (colours & 0x80 ? 6 << (colours & 7) : 0);
  while (head.readUInt8(at) === 0x21) {
    at += 2;
    while (head.readUInt8(at) > 0) at += 1 + head.readUInt8(at);
    at++;
  }
  if (head.readUInt8(at) !== 0x2c) return undefined;
  const [left, top, width, height] = [1, 3, 5, 7].map((offset) => head.readUInt16LE(at + offset)) as Four;
  return sizeOf(Math.max(head.readUInt16LE(6), left + width), Math.max(head.readUInt16LE(8), top + height));
}
type Four = [number, number, number, number];

function webpSize(head: Buffer): PictureSize | undefined {
  switch (head.toString('latin1', 12, 16)) {
    case 'VP8X':
      return sizeOf(head.readUIntLE(24, 3) + 1, head.readUIntLE(27, 3) + 1);
    case 'VP8L': {
      const bits = head.readUInt32LE(21);
      return sizeOf((bits & 0x3fff) + 1, ((bits >> 14) & 0x3fff) + 1);
    }
    case 'VP8 ':
      return sizeOf(head.readUInt16LE(26) & 0x3fff, head.readUInt16LE(28) & 0x3fff);
    default:
      return undefined;
  }
}

/** Each section of a PNG begins with its length and its name. Those that describe the picture come before it. */
async function pngSize(read: ReadAt): Promise<PictureSize | undefined> {
  const head = await read(16, 8);
  const [width, height] = [head.readUInt32BE(0), head.readUInt32BE(4)];
  for (let position = 33, sections = 0; sections < MOST_SECTIONS; sections++) {
    const section = await read(position, 8);
    const name = section.toString('latin1', 4, 8);
    // A picture that is cut off or damaged still has its size.
    if (section.length < 8 || name === 'IDAT') break;
    const length = section.readUInt32BE(0);
    if (name === 'eXIf' && isTurned(await read(position + 8, Math.min(length, MOST_NOTES)))) {
      return sizeOf(height, width);
    }
    position += 12 + length;
  }
  return sizeOf(width, height);
}

/** Each section of a JPEG tells where the next one begins. */
async function jpegSize(read: ReadAt): Promise<PictureSize | undefined> {
  let turned = false;
  for (let position = 2, sections = 0; sections < MOST_SECTIONS; sections++) {
    const head = await read(position, 9);
    if (head[0] !== 0xff) return undefined;
    const kind = head[1] ?? 0;
    // Some marks stand alone, and any number of bytes may fill the space before one.
    if (kind === 0xff || kind === 0x01 || (kind >= 0xd0 && kind <= 0xd7)) {
      position += kind === 0xff ? 1 : 2;
      continue;
    }
    const length = head.readUInt16BE(2);
    // Sections whose marks begin with these describe the picture, but for three that hold tables.
    if (kind >= 0xc0 && kind <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(kind)) {
      const [height, width] = [head.readUInt16BE(5), head.readUInt16BE(7)];
      return turned ? sizeOf(height, width) : sizeOf(width, height);
    }
    if (kind === 0xe1) {
      const notes = await read(position + 4, length - 2);
      turned ||= notes.toString('latin1', 0, 6) === 'Exif\0\0' && isTurned(notes.subarray(6));
    }
    position += 2 + length;
  }
  return undefined;
}

/** From 5 on, the picture lies on its side. */
const isTurned = (notes: Buffer) => (orientationIn(notes) ?? 0) >= 5;
