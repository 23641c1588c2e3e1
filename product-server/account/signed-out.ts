// The sign-ins that ended while the disk was full. Nothing new fits there, but what has its place can be written over:
// from the start, this file is as long as it will ever be.
import { closeSync, fdatasyncSync, openSync, readFileSync, writeFileSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import { isFull } from '../storage.ts';

/** The bytes of a hash, and how many hashes have room. */
const [ROW, ROOM] = [32, 1000];
const EMPTY = '0'.repeat(ROW * 2);

export interface SignedOut {
  has(hash: string): boolean;
  /** Fails where the sign-out could be forgotten. */
  add(hash: string): void;
}

/** `end` takes earlier sign-outs out of the database, as soon as that can be written. */
export function openSignedOut(folder: string, end: (hash: string) => void): SignedOut {
  const file = join(folder, 'signed-out');
  const earlierHashes = rowsIn(file);
  const hashes = new Set(earlierHashes);
  let nextRow = earlierHashes.length;
  try {
    for (const hash of hashes) end(hash);
    // The hashes stay in the file until others need their room: the database may not be on the disk yet.
    nextRow = 0;
    if (earlierHashes.length === 0) writeFileSync(file, Buffer.alloc(ROW * ROOM), { mode: 0o600 });
  } catch (error) {
    if (!isFull(error)) throw error;
  }
  return {
    has: (hash) => hashes.has(hash),
    add(hash) {
      if (nextRow === ROOM) throw Object.assign(new Error('No sign-out has room any more'), { code: 'ENOSPC' });
      const place = openSync(file, 'r+');
      try {
        writeSync(place, Buffer.from(hash, 'hex'), 0, ROW, nextRow * ROW);
        fdatasyncSync(place);
      } finally {
        closeSync(place);
      }
      nextRow++;
      hashes.add(hash);
    },
  };
}

function rowsIn(file: string): readonly string[] {
  try {
    const rows = readFileSync(file).toString('hex').match(/.{64}/g) ?? [];
    return rows.filter((row) => row !== EMPTY);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return [];
    throw error;
  }
}
