// Chunks that backups are made of: pieces of files, each stored once and named by its hash (deduplicated).
import { hash } from 'node:crypto';
import { utimesSync } from 'node:fs';
import { join } from 'node:path';
import { readChunks } from '../../platform/files/chunks.ts';
import { ensureFolder, entryAt, listFolder, namesIn } from '../../platform/files/folders.ts';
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
export const chunkAt = (place: string, name: string): string => join(place, 'blocks', name.slice(0, 2), name);

/** In milliseconds: for how long nobody reads a chunk, at most. */
const MONTH = 2_592_000_000;

/** Chunks that were written at the same time are read at different ones, from the month's middle to its end. */
const restOf = (name: string): number => (MONTH * (1 + Number.parseInt(name.slice(0, 4), 16) / 0xffff)) / 2;

interface Pieces {
  readonly size: number;
  readonly blocks: readonly string[];
}

export interface Chunks {
  isThere(name: string): boolean;
  /**
   * Whether all chunks of a file are there, and together as long as it is. Otherwise the damaged ones no longer count.
   */
  has(file: Pieces): boolean;
  /**
   * Tells the chunk's name, and whether it had to be written. `compared`: a chunk that is there is read, and not taken
   * on trust.
   */
  keep(bytes: Uint8Array, compared?: boolean): { readonly name: string; readonly isNew: boolean };
  /** The chunks that have to be read again. */
  due(now: number): readonly string[];
  /** Reads a chunk. A damaged one no longer counts: it is written anew as soon as its bytes are found. */
  check(name: string, now: number): void;
  /** From now on, all chunks that were kept outlive a power cut. */
  settle(): void;
  removeAllBut(used: ReadonlySet<string>): void;
}

export function openChunks(place: string, io: Writing = writing): Chunks {
  const chunksFolder = join(place, 'blocks');
  io.mkdirSync(chunksFolder, { recursive: true, mode: 0o700 });
  const nextFile = join(chunksFolder, 'next');
  const folders = new Set(listFolder(chunksFolder).filter((name) => name.length === 2));
  /** How long the chunks are, and when they were written or read. */
  const storedChunks = new Map<string, { readonly size: number; readonly changedAt: number }>();
  for (const name of [...folders].flatMap((folder) => namesIn(join(chunksFolder, folder)))) {
    const entry = entryAt(chunkAt(place, name));
    if (entry) storedChunks.set(name, { size: entry.size, changedAt: entry.changedAt });
  }

  function write(name: string, bytes: Uint8Array): void {
    const folder = name.slice(0, 2);
    if (!folders.has(folder)) io.mkdirSync(join(chunksFolder, folder), { recursive: true, mode: 0o700 });
    folders.add(folder);
    const file = io.openSync(nextFile, 'w', 0o600);
    try {
      writeAll(file, bytes, io);
      io.fsyncSync(file);
    } finally {
      io.closeSync(file);
    }
    renamePatiently(nextFile, chunkAt(place, name), io);
  }

  function isSound(name: string): boolean {
    try {
      readChunk(place, name);
      return true;
    } catch (error) {
      if (!(error instanceof DamagedChunk)) throw error;
      if (error.isChanged) setAside(place, name);
      storedChunks.delete(name);
      return false;
    }
  }

  return {
    isThere: (name) => storedChunks.has(name),
    has({ size, blocks }) {
      if (!blocks.every((name) => storedChunks.has(name))) return false;
      if (blocks.reduce((sum, name) => sum + (storedChunks.get(name)?.size ?? 0), 0) === size) return true;
      // Only the bytes of the chunks tell which one is damaged.
      blocks.forEach(isSound);
      return false;
    },
    keep(bytes, compared = false) {
      const name = sumOf(bytes);
      const isNew = storedChunks.get(name)?.size !== bytes.length || (compared && !isSound(name));
      if (isNew) {
        write(name, bytes);
        storedChunks.set(name, { size: bytes.length, changedAt: Date.now() });
      }
      return { name, isNew };
    },
    due: (now) =>
      [...storedChunks].flatMap(([name, { changedAt }]) => (Math.abs(now - changedAt) > restOf(name) ? [name] : [])),
    check(name, now) {
      if (isSound(name)) utimesSync(chunkAt(place, name), now / 1000, now / 1000);
    },
    settle() {
      // The folders hold chunks of a backup that was killed, too.
      for (const folder of folders) flushFolder(join(chunksFolder, folder), io);
      for (const folder of [chunksFolder, place]) flushFolder(folder, io);
    },
    removeAllBut(used) {
      for (const name of storedChunks.keys()) {
        if (used.has(name)) continue;
        removePatiently(chunkAt(place, name), io);
        storedChunks.delete(name);
      }
      for (const name of namesIn(damagedIn(place)))
        if (!used.has(name)) removePatiently(join(damagedIn(place), name), io);
    },
  };
}

export class DamagedChunk extends Error {
  /** The chunk could be read, and has other bytes. */
  readonly isChanged: boolean;
  constructor(name: string, cause?: unknown) {
    super(`This block of a backup isn't what it was: ${name}`, { cause });
    this.isChanged = cause === undefined;
  }
}

/** Fails for a chunk that is missing, changed or can't be read. */
export function readChunk(place: string, name: string): Buffer {
  let bytes: Buffer;
  try {
    bytes = readWhole(chunkAt(place, name));
  } catch (error) {
    throw new DamagedChunk(name, error);
  }
  if (sumOf(bytes) !== name) throw new DamagedChunk(name);
  return bytes;
}

/**
 * Nobody can use a damaged chunk any more. Out of the way, it is written anew by the next backup that finds its bytes.
 */
export function setAside(place: string, name: string): void {
  try {
    ensureFolder(damagedIn(place));
    renamePatiently(chunkAt(place, name), join(damagedIn(place), name));
  } catch (error) {
    // The check for damage tells of it all the same.
    console.error(error);
  }
}

export function readWhole(path: string): Buffer {
  const parts: Buffer[] = [];
  readChunks(path, (part) => void parts.push(Buffer.from(part)));
  return Buffer.concat(parts);
}
