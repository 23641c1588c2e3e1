// What backups are made of: pieces of files, each stored once and named by its hash.
import { hash } from 'node:crypto';
import { join } from 'node:path';
import { readChunks } from '../../platform/files/chunks.ts';
import { ensureFolder, listFolder, namesIn } from '../../platform/files/folders.ts';
import {
  flushFolder,
  removePatiently,
  renamePatiently,
  type Writing,
  writeAll,
  writing,
} from '../../platform/files/safe-write.ts';

export const sumOf = (bytes: Uint8Array): string => hash('sha256', bytes);
const damagedIn = (place: string): string => join(place, 'damaged');
export const blockAt = (place: string, name: string): string => join(place, 'blocks', name.slice(0, 2), name);

export interface Blocks {
  has(name: string): boolean;
  /** Tells its name, and whether it had to be written. */
  keep(bytes: Uint8Array): { readonly name: string; readonly isNew: boolean };
  /** From now on all that were kept outlive a power cut. */
  settle(): void;
  removeAllBut(used: ReadonlySet<string>): void;
}

export function openBlocks(place: string, io: Writing = writing): Blocks {
  const all = join(place, 'blocks');
  io.mkdirSync(all, { recursive: true, mode: 0o700 });
  const next = join(all, 'next');
  const folders = new Set(listFolder(all).filter((name) => name.length === 2));
  const there = new Set([...folders].flatMap((folder) => namesIn(join(all, folder))));

  function write(name: string, bytes: Uint8Array): void {
    const folder = name.slice(0, 2);
    if (!folders.has(folder)) io.mkdirSync(join(all, folder), { recursive: true, mode: 0o700 });
    folders.add(folder);
    const file = io.openSync(next, 'w', 0o600);
    try {
      writeAll(file, bytes, io);
      io.fsyncSync(file);
    } finally {
      io.closeSync(file);
    }
    renamePatiently(next, blockAt(place, name), io);
  }

  return {
    has: (name) => there.has(name),
    keep(bytes) {
      const name = sumOf(bytes);
      const isNew = !there.has(name);
      if (isNew) write(name, bytes);
      there.add(name);
      return { name, isNew };
    },
    settle() {
      // Those of a backup that was killed, too.
      for (const folder of folders) flushFolder(join(all, folder), io);
      for (const folder of [all, place]) flushFolder(folder, io);
    },
    removeAllBut(used) {
      for (const name of there) {
        if (used.has(name)) continue;
        removePatiently(blockAt(place, name), io);
        there.delete(name);
      }
      for (const name of namesIn(damagedIn(place)))
        if (!used.has(name)) removePatiently(join(damagedIn(place), name), io);
    },
  };
}

export class DamagedBlock extends Error {
  /** It could be read, and has other bytes. */
  readonly isChanged: boolean;
  constructor(name: string, cause?: unknown) {
    super(`This block of a backup isn't what it was: ${name}`, { cause });
    this.isChanged = cause === undefined;
  }
}

/** One that is missing, changed or can't be read fails. */
export function readBlock(place: string, name: string): Buffer {
  let bytes: Buffer;
  try {
    bytes = readWhole(blockAt(place, name));
  } catch (error) {
    throw new DamagedBlock(name, error);
  }
  if (sumOf(bytes) !== name) throw new DamagedBlock(name);
  return bytes;
}

/** Nobody can use it any more. Out of the way, it is written anew by the next backup that finds its bytes. */
export function setAside(place: string, name: string): void {
  try {
    ensureFolder(damagedIn(place));
    renamePatiently(blockAt(place, name), join(damagedIn(place), name));
  } catch (error) {
    // Whoever looks for damage is told of it all the same.
    console.error(error);
  }
}

export function readWhole(path: string): Buffer {
  const parts: Buffer[] = [];
  readChunks(path, (part) => void parts.push(Buffer.from(part)));
  return Buffer.concat(parts);
}
