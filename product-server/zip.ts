// ZIP files of stored entries: the same files always give the same bytes, whoever packs them, and when.
import { Readable } from 'node:stream';
import { crc32 } from 'node:zlib';

export interface ZipEntry {
  /** Its path within the archive, with "/" between folders. */
  readonly name: string;
  readonly size: number;
  /** Read twice: the checksum stands before the content. */
  read(): AsyncIterable<Uint8Array> | Iterable<Uint8Array>;
}

/** The first day that the format knows. */
const DATE = 0x0021;
const VERSION = 20;
const VERSION_WIDE = 45;
const NAMES_IN_UTF8 = 0x0800;
const LISTED = 0x02014b50;
/** What is as long as this, or longer, has its true value in a field of eight bytes. */
const LONG = 0xffffffff;
const WORD = 0xffff;

/** Numbers of two bytes; those of four stand in a list of their own. */
function fields(...values: readonly (number | readonly [number])[]): Buffer {
  const bytes = Buffer.alloc(values.reduce<number>((sum, value) => sum + (typeof value === 'number' ? 2 : 4), 0));
  let offset = 0;
  for (const value of values) {
    offset = typeof value === 'number' ? bytes.writeUInt16LE(value, offset) : bytes.writeUInt32LE(value[0], offset);
  }
  return bytes;
}

function wide(...values: readonly number[]): Buffer {
  const bytes = Buffer.alloc(values.length * 8);
  values.forEach((value, index) => void bytes.writeBigUInt64LE(BigInt(value), index * 8));
  return bytes;
}

const long = (value: number): [number] => [Math.min(value, LONG)];
const tooLong = (...values: readonly number[]) => values.filter((value) => value >= LONG);

function extra(...values: readonly number[]): Buffer {
  const files = tooLong(...values);
  return files.length === 0 ? Buffer.alloc(0) : Buffer.concat([fields(1, files.length * 8), wide(...files)]);
}
const extraLength = (...values: readonly number[]) => {
  const { length } = tooLong(...values);
  return length && 4 + length * 8;
};

function headersOf({ name, size }: ZipEntry, sum: number, offset: number): readonly [before: Buffer, listed: Buffer] {
  const path = Buffer.from(name);
  const flags = path.length === name.length ? 0 : NAMES_IN_UTF8;
  const header = (more: Buffer, version: number) =>
    fields(version, flags, 0, 0, DATE, [sum], long(size), long(size), path.length, more.length);
  const own = extra(size, size);
  const all = extra(size, size, offset);
  const version = all.length > 0 ? VERSION_WIDE : VERSION;
  return [
    Buffer.concat([fields([0x04034b50]), header(own, version), path, own]),
    Buffer.concat([fields([LISTED], VERSION), header(all, version), fields(0, 0, 0, [0], long(offset)), path, all]),
  ];
}

function endOf(count: number, length: number, start: number): Buffer {
  const end = fields([0x06054b50], 0, 0, Math.min(count, WORD), Math.min(count, WORD), long(length), long(start), 0);
  if (count < WORD && tooLong(length, start).length === 0) return end;
  return Buffer.concat([
    fields([0x06064b50]),
    wide(44),
    fields(VERSION_WIDE, VERSION_WIDE, [0], [0]),
    wide(count, count, length, start),
    fields([0x07064b50], [0]),
    wide(start + length),
    fields([1]),
    end,
  ]);
}

/** The length of the archive, which is known before anything is read. */
export function zipLength(entries: readonly Pick<ZipEntry, 'name' | 'size'>[]): number {
  let start = 0;
  let listed = 0;
  for (const { name, size } of inOrder(entries)) {
    const path = Buffer.byteLength(name);
    listed += 46 + path + extraLength(size, size, start);
    start += 30 + path + extraLength(size, size) + size;
  }
  return start + listed + endOf(entries.length, listed, start).length;
}

const inOrder = <Entry extends Pick<ZipEntry, 'name'>>(entries: readonly Entry[]) =>
  [...entries].sort((one, other) => (one.name < other.name ? -1 : 1));

/**
 * The archive is made while it is read, a part of a file at a time. It breaks off when a file is no longer as long as
 * was said.
 */
export function zip(entries: readonly ZipEntry[]): Readable {
  async function* parts() {
    const directory: Buffer[] = [];
    let offset = 0;
    for (const entry of inOrder(entries)) {
      let sum = 0;
      for await (const part of entry.read()) sum = crc32(part, sum);
      const [localHeader, listed] = headersOf(entry, sum, offset);
      directory.push(listed);
      yield localHeader;
      let [readBytes, secondSum] = [0, 0];
      for await (const part of entry.read()) {
        readBytes += part.length;
        secondSum = crc32(part, secondSum);
        yield part;
      }
      if (readBytes !== entry.size || secondSum !== sum) throw new Error(`${entry.name} changed while it was packed`);
      offset += localHeader.length + readBytes;
    }
    const list = Buffer.concat(directory);
    yield list;
    yield endOf(directory.length, list.length, offset);
  }
  return Readable.from(parts());
}

/** Reads archives of stored entries only, as `zip` makes them. A damaged one fails. */
export function unzip(archive: Buffer): ReadonlyMap<string, Buffer> {
  const contentByName = new Map<string, Buffer>();
  let offset = archive.readUInt32LE(archive.length - 6);
  while (archive.readUInt32LE(offset) === LISTED) {
    const word = (place: number) => archive.readUInt16LE(offset + place);
    const start = archive.readUInt32LE(offset + 42);
    const content = start + 30 + archive.readUInt16LE(start + 26) + archive.readUInt16LE(start + 28);
    const bytes = archive.subarray(content, content + archive.readUInt32LE(offset + 24));
    const name = archive.toString('utf8', offset + 46, offset + 46 + word(28));
    if (crc32(bytes) !== archive.readUInt32LE(offset + 16)) throw new Error(`${name} is damaged`);
    contentByName.set(name, bytes);
    offset += 46 + word(28) + word(30) + word(32);
  }
  return contentByName;
}
