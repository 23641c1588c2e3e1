// The installer once more, as a ZIP file with a single stored entry: 130 bytes longer than itself.
import { createReadStream } from 'node:fs';
import { Readable } from 'node:stream';
import { crc32 } from 'node:zlib';

const NAME = Buffer.from('Tivora-Setup.exe');
/** The first day that the format knows. */
const DATE = 0x0021;
const VERSION = 20;

/** Words of two bytes, and long ones of four in a list of their own. */
function fields(...values: readonly (number | readonly [number])[]): Buffer {
  return Buffer.concat(
    values.map((value) => {
      const bytes = Buffer.alloc(typeof value === 'number' ? 2 : 4);
      if (typeof value === 'number') bytes.writeUInt16LE(value);
      else bytes.writeUInt32LE(value[0]);
      return bytes;
    }),
  );
}

export const ARCHIVE_MORE = 130;

export function installerArchive(file: string, size: number): Readable {
  async function* parts() {
    // It stands before the content.
    let sum = 0;
    for await (const part of createReadStream(file)) sum = crc32(part, sum);
    const about = fields(0, 0, 0, DATE, [sum], [size], [size], NAME.length, 0);
    yield Buffer.concat([fields([0x04034b50], VERSION), about, NAME]);
    yield* createReadStream(file);
    const entry = Buffer.concat([fields([0x02014b50], VERSION, VERSION), about, fields(0, 0, 0, [0], [0]), NAME]);
    yield entry;
    yield fields([0x06054b50], 0, 0, 1, 1, [entry.length], [30 + NAME.length + size], 0);
  }
  return Readable.from(parts());
}
