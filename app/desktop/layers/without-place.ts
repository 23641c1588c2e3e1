// Cameras note in a photo or a film where it was taken. Anyone who shows it to others doesn't mean to tell them
// that. The place alone goes: each other byte stays what and where it was.
import { crc32 } from 'node:zlib';
import { type LayerMediaType, mediaTypeOf } from '../../shared/layers/media-type.ts';

/** Before the picture itself, a JPEG has room for notes. Those with the place are among the first. */
const NOTES = 262_144;
const [START, NOTE, PICTURE] = [0xffd8, 0xffe1, 0xffda];
const PLACE = 0x8825;
/** Bytes of a value, by the number of its type. */
const SIZES = [0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8];

const IN_WORDS = /\bexif:GPS\w+=(["']).*?\1|<exif:GPS(\w+)>.*?<\/exif:GPS\2>/gs;

/** Films name the place in digits: how far north and east, and maybe how high. */
const IN_FILMS = /[+-]\d\d\.\d+[+-]\d{3}\.\d+(?:[+-][\d.]+)?(?=[^\d.])/g;
const LONGEST = 64;
/** Phones put a short film behind many a photo. */
const WITH_FILMS: readonly (LayerMediaType | undefined)[] = ['video/mp4', 'image/jpeg'];

/** These pictures are rows of sections, of which each begins with its name and its length. */
interface Row {
  /** Where the first section begins, and where in each its name does. */
  readonly first: number;
  readonly name: number;
  /** The length of the checksum at its end. */
  readonly sum: 0 | 4;
  lengthOf(section: Buffer): number;
}
const ROWS: { readonly [Type in LayerMediaType]?: Row } = {
  'image/png': { first: 8, name: 4, sum: 4, lengthOf: (section) => 12 + section.readUInt32BE(0) },
  'image/webp': { first: 12, name: 0, sum: 0, lengthOf: (section) => 8 + 2 * Math.ceil(section.readUInt32LE(4) / 2) },
};
const SECTION_HEAD = 8;
const NOTES_IN_ROWS = /^(?:eXIf|EXIF|XMP |tEXt|zTXt|iTXt)$/;
const LONGEST_SECTION = 1_048_576;

export async function* withoutPlace(parts: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array> {
  let isFilm: boolean | undefined;
  let pendingTail = Buffer.alloc(0);
  for await (const part of rowWithoutPlace(photoWithoutPlace(parts))) {
    isFilm ??= WITH_FILMS.includes(mediaTypeOf(part));
    if (!isFilm) {
      yield part;
      continue;
    }
    // The place may stand anywhere, also across two parts: the end of each waits for the next one.
    const film = Buffer.concat([pendingTail, part]);
    clearWords(film, IN_FILMS);
    pendingTail = film.subarray(-LONGEST);
    yield film.subarray(0, -LONGEST);
  }
  if (isFilm) yield pendingTail;
}

async function* rowWithoutPlace(parts: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array> {
  let type: LayerMediaType | '' | undefined;
  let pending = Buffer.alloc(0);
  /** Where the next section begins. */
  let next: number | undefined;
  for await (const part of parts) {
    type ??= mediaTypeOf(part) ?? '';
    const row = type && ROWS[type];
    if (!row) {
      yield part;
      continue;
    }
    next ??= row.first;
    const file = Buffer.concat([pending, part]);
    while (next + SECTION_HEAD <= file.length) {
      const length = row.lengthOf(file.subarray(next));
      const name = file.toString('latin1', next + row.name, next + row.name + 4);
      if (NOTES_IN_ROWS.test(name) && length <= LONGEST_SECTION) {
        // The section's end comes with the next part.
        if (next + length > file.length) break;
        const section = file.subarray(next, next + length);
        clearSection(name, section, section.subarray(SECTION_HEAD, length - row.sum));
        if (row.sum) section.writeUInt32BE(crc32(section.subarray(row.name, -row.sum)), length - row.sum);
      }
      next += length;
    }
    const ready = Math.min(next, file.length);
    yield file.subarray(0, ready);
    pending = file.subarray(ready);
    next -= ready;
  }
  if (pending.length) yield pending;
}

function clearSection(name: string, section: Buffer, note: Buffer): void {
  const text = note.toString('latin1');
  if (/^exif$/i.test(name)) ifWhole(() => clearPlace(text.startsWith('Exif\0\0') ? note.subarray(6) : note));
  // These notes are compressed, or written as numbers. They are cleared whole: nothing in them is for people.
  else if (/^Raw profile type |^XML:com\.adobe\.xmp\0\x01/.test(text)) {
    section.write('tEXt', 4);
    note.fill(' ').write('Comment\0');
  } else clearWords(note, IN_WORDS);
}

async function* photoWithoutPlace(parts: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array> {
  const start: Uint8Array[] = [];
  let length = 0;
  for await (const part of parts) {
    if (length >= NOTES) {
      yield part;
      continue;
    }
    start.push(part);
    length += part.length;
    if (length >= NOTES) yield withoutPhotoPlace(Buffer.concat(start));
  }
  if (length < NOTES) yield withoutPhotoPlace(Buffer.concat(start));
}

function withoutPhotoPlace(file: Buffer): Buffer {
  ifWhole(() => file.readUInt16BE(0) === START && clearNotes(file));
  return file;
}

/** Damaged notes stay as they are. */
function ifWhole(clear: () => unknown): void {
  try {
    clear();
  } catch (error) {
    if (!(error instanceof RangeError)) throw error;
  }
}

function clearNotes(file: Buffer): void {
  // Each section tells where the next one begins.
  for (let at = 2; file[at] === 0xff && file.readUInt16BE(at) !== PICTURE; at += 2 + file.readUInt16BE(at + 2)) {
    if (file.readUInt16BE(at) !== NOTE) continue;
    const note = file.subarray(at + 4, at + 2 + file.readUInt16BE(at + 2));
    if (note.toString('latin1', 0, 6) === 'Exif\0\0') clearPlace(note.subarray(6));
    else clearWords(note, IN_WORDS);
  }
}

/** Clears the place in notes that are written as text, where white space means nothing. */
function clearWords(note: Buffer, places: RegExp): void {
  const left = note.toString('latin1').replace(places, (place) => ' '.repeat(place.length));
  note.write(left, 'latin1');
}

/** Notes are lists of entries, and one of those leads to the list about the place. */
function clearPlace(tiff: Buffer): void {
  const little = tiff[0] === 0x49;
  const readUint16 = (at: number) => (little ? tiff.readUInt16LE(at) : tiff.readUInt16BE(at));
  const readUint32 = (at: number) => (little ? tiff.readUInt32LE(at) : tiff.readUInt32BE(at));
  const entriesAt = (list: number) => Array.from({ length: readUint16(list) }, (_, index) => list + 2 + 12 * index);
  const entry = entriesAt(readUint32(4)).find((at) => readUint16(at) === PLACE);
  if (entry === undefined) return;
  const list = readUint32(entry + 8);
  const entries = entriesAt(list);
  for (const at of entries) {
    const size = (SIZES[readUint16(at + 2)] ?? 0) * readUint32(at + 4);
    // A value of more than four bytes lies elsewhere.
    if (size > 4) tiff.subarray(readUint32(at + 8), readUint32(at + 8) + size).fill(0);
  }
  tiff.subarray(list, list + 2 + 12 * entries.length).fill(0);
}
