// The installer archive: a ZIP file with one stored entry, which has to be the signed installer byte for byte.
import { createHash } from 'node:crypto';
import { freesParts } from '../../../platform/files/free-parts.ts';
import { type LongFile, openLongFile } from '../../../platform/files/long-file.ts';
import { INSTALLER_LIMIT, type UpdateItem } from './release-feed.ts';

export const ARCHIVE_LIMIT = INSTALLER_LIMIT + 2048;
const NAME = 'Tivora-Setup.exe';
/** The lengths of what surrounds the installer: header and name before it, then the directory's entry, and the end. */
const BEFORE = 30 + NAME.length;
const ENTRY = 46 + NAME.length;
const END = 22;
const BLOCK = 524_288;
const LINK = 0xa000;

export interface ProvenArchive {
  readonly version: string;
  readonly build: number;
  readonly bytes: number;
  readonly installerBytes: number;
  readonly sha256: string;
  readonly installerSha256: string;
  readonly verified: true;
}

function expect(holds: boolean, problem: string): void {
  if (!holds) throw new Error(problem);
}

/** A header, read by its fields' places. */
function fieldsOf(bytes: Buffer) {
  return {
    word: (at: number) => bytes.readUInt16LE(at),
    long: (at: number) => bytes.readUInt32LE(at),
    /** All of these words are zero. */
    empty: (...places: number[]) => places.every((at) => bytes.readUInt16LE(at) === 0),
    name: (at: number) => bytes.toString('latin1', at, at + NAME.length),
  };
}

async function readBytes(file: LongFile, at: number, length: number): Promise<Buffer> {
  const bytes = Buffer.alloc(length);
  await file.read(bytes, 0, length, at);
  return bytes;
}

async function checkLayout(file: LongFile, length: number, size: number): Promise<void> {
  const end = fieldsOf(await readBytes(file, length - END, END));
  expect(
    end.long(0) === 0x06054b50 && end.empty(4, 6, 20) && end.word(8) === 1 && end.word(10) === 1,
    'Das Archiv enthält nicht das erwartete einzelne Installationspaket.',
  );
  const directory = end.long(16);
  expect(
    directory >= 30 && directory + end.long(12) === length - END && directory + 46 <= length - END,
    'Archivverzeichnis stimmt nicht.',
  );
  const entry = fieldsOf(await readBytes(file, directory, ENTRY));
  expect(entry.long(0) === 0x02014b50, 'Archivverzeichnis stimmt nicht.');
  expect(
    entry.word(28) === NAME.length &&
      end.long(12) === ENTRY &&
      entry.name(46) === NAME &&
      // The entry has no flags, compression, extra field or comment, and lies on the first disk.
      entry.empty(8, 10, 30, 32, 34) &&
      entry.long(42) === 0 &&
      (entry.word(40) & 0xf000) !== LINK,
    'Unzulässiger Archivinhalt.',
  );
  const local = fieldsOf(await readBytes(file, 0, BEFORE));
  expect(
    [entry.long(20), entry.long(24), local.long(18), local.long(22)].every((each) => each === size) &&
      local.long(0) === 0x04034b50 &&
      local.empty(6, 8, 28) &&
      local.word(26) === NAME.length &&
      local.long(14) === entry.long(16) &&
      local.name(30) === NAME &&
      BEFORE + size === directory,
    'Installationsdatei im Archiv ist unvollständig.',
  );
}

/** Reads the file from the disk: what was meant to be written there proves nothing. */
export async function verifyZip(path: string, item: UpdateItem): Promise<ProvenArchive> {
  const { version, build, size, sha256 } = item;
  const { file, look } = await openLongFile(path, 'read');
  try {
    const bytes = look.size;
    const isPossible = Number.isSafeInteger(size) && size >= 2 && size <= INSTALLER_LIMIT;
    expect(
      bytes >= 100 && bytes <= ARCHIVE_LIMIT && isPossible && /^[0-9a-f]{64}$/.test(sha256),
      'Ungültiges Installationsarchiv.',
    );
    await checkLayout(file, bytes, size);
    const archiveHash = createHash('sha256');
    const installerHash = createHash('sha256');
    const free = freesParts();
    const block = Buffer.allocUnsafe(BLOCK);
    for (let at = 0; at < bytes; ) {
      const { bytesRead } = await file.read(block, 0, BLOCK, at);
      expect(bytesRead > 0, 'Ungültiges Installationsarchiv.');
      const part = block.subarray(0, bytesRead);
      archiveHash.update(part);
      installerHash.update(part.subarray(Math.max(0, BEFORE - at), Math.max(0, BEFORE + size - at)));
      at += bytesRead;
      free(bytesRead);
    }
    const starts = (await readBytes(file, BEFORE, 2)).toString('latin1');
    expect(
      starts === 'MZ' && installerHash.digest('hex') === sha256,
      'Die Installationsdatei entspricht nicht der frisch signierten Veröffentlichung.',
    );
    const digest = archiveHash.digest('hex');
    return { version, build, bytes, installerBytes: size, sha256: digest, installerSha256: sha256, verified: true };
  } finally {
    await file.close();
  }
}
