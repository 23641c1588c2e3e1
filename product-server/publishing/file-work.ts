// Checks and copies the files of a state. The list says what each of them has to be.
import { createHash } from 'node:crypto';
import fs from 'node:fs';
import { dirname, join } from 'node:path';
import { flushFolder, type Writing, writing } from '../../platform/files/safe-write.ts';
import type { FileList, ListedFile } from './file-list.ts';
import { auditOf, type PageAudit } from './page-audit.ts';
import { isSent } from './page-files.ts';
import { loadedBy } from './page-links.ts';

export interface Task {
  /**
   * `check` reads each file; `flush` sees that it outlives a power cut; `copy` fetches what isn't there yet. `audit` reads
   * the pages.
   */
  readonly kind: 'check' | 'flush' | 'copy' | 'audit';
  readonly folder: string;
  readonly files: FileList;
  /** The folder from which files are copied. */
  readonly from?: string;
}

export interface Findings {
  /** Files that are missing, or not as the list says. A copy ends with the first one. */
  readonly wrong: readonly string[];
  /** What pages load though it isn't there or isn't sent. Only a check looks for it. */
  readonly unfound: readonly { readonly file: string; readonly loads: string }[];
  /** What an audit found. */
  readonly audit?: PageAudit;
}

/** How far the work is. */
export interface Done {
  readonly file: string;
  readonly files: number;
  readonly bytes: number;
}

const PIECE = 1_048_576;

/** Gives nothing for what is no regular file, or can't be read. */
function openRegular(path: string): number | undefined {
  try {
    if (!fs.lstatSync(path).isFile()) return undefined;
    return fs.openSync(path, fs.constants.O_RDONLY | (fs.constants.O_NOFOLLOW ?? 0));
  } catch {
    return undefined;
  }
}

/** Calls `take` for each piece, and gives the file's checksum and size. */
function readPieces(path: string, take: (bytes: Buffer) => void): ListedFile | undefined {
  const file = openRegular(path);
  if (file === undefined) return undefined;
  try {
    const hash = createHash('sha256');
    // With room for one byte more than there are, most files need a single piece.
    const room = Math.min(PIECE, fs.fstatSync(file).size + 1);
    for (let size = 0; ; ) {
      const piece = Buffer.allocUnsafe(room);
      const length = fs.readSync(file, piece, 0, room, null);
      if (length === 0) return { sha256: hash.digest('hex'), size };
      size += length;
      hash.update(piece.subarray(0, length));
      take(piece.subarray(0, length));
    }
  } finally {
    fs.closeSync(file);
  }
}

const isSame = (one: ListedFile | undefined, other: ListedFile | undefined) =>
  one !== undefined && one.sha256 === other?.sha256 && one.size === other.size;

/** Returns whether the file is there as it has to be. */
function copy(from: string, to: string, expected: ListedFile, io: Writing): boolean {
  if (
    isSame(
      readPieces(to, () => {}),
      expected,
    )
  )
    return true;
  io.mkdirSync(dirname(to), { recursive: true, mode: 0o700 });
  io.rmSync(to, { force: true });
  const target = io.openSync(to, 'wx', 0o600);
  try {
    const copied = readPieces(from, (bytes) => {
      for (let written = 0; written < bytes.length; ) written += io.writeSync(target, bytes, written);
    });
    io.fsyncSync(target);
    return isSame(copied, expected);
  } finally {
    io.closeSync(target);
  }
}

function flush(path: string, io: Writing): void {
  const file = io.openSync(path, 'r+');
  io.fsyncSync(file);
  io.closeSync(file);
}

export function work({ kind, folder, files, from = '' }: Task, tell: (done: Done) => void, io = writing): Findings {
  const wrong: string[] = [];
  const unfound: { file: string; loads: string }[] = [];
  if (kind === 'audit') return { wrong, unfound, audit: auditOf(folder, files) };
  let doneFiles = 0;
  let bytes = 0;
  for (const [file, expected] of Object.entries(files)) {
    const path = join(folder, file);
    const pieces: Buffer[] = [];
    const isPage = kind === 'check' && /\.(?:html|css)$/.test(file);
    const isRight =
      kind === 'copy'
        ? copy(join(from, file), path, expected, io)
        : isSame(
            readPieces(path, (piece) => void (isPage && pieces.push(piece))),
            expected,
          );
    if (!isRight) wrong.push(file);
    if (!isRight && kind === 'copy') break;
    if (isRight && kind === 'flush') flush(path, io);
    for (const loads of isPage ? loadedBy(file, Buffer.concat(pieces).toString()) : [])
      if (!isSent(loads, files[loads]?.size ?? Number.POSITIVE_INFINITY)) unfound.push({ file, loads });
    bytes += expected.size;
    tell({ file, files: ++doneFiles, bytes });
  }
  if (kind !== 'check')
    for (const each of new Set([
      dirname(folder),
      folder,
      ...Object.keys(files).map((file) => dirname(join(folder, file))),
    ]))
      flushFolder(each, io);
  return { wrong, unfound };
}
