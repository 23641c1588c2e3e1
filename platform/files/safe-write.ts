// The one safe way to replace a file: killed at any moment, the old content or the new is there, never a mix.
import { randomUUID } from 'node:crypto';
import fs from 'node:fs';
import { basename, dirname, join } from 'node:path';

export type Writing = Pick<
  typeof fs,
  'openSync' | 'writeSync' | 'fsyncSync' | 'closeSync' | 'renameSync' | 'rmSync' | 'mkdirSync' | 'readdirSync'
> & { pause(milliseconds: number): void };

export const writing: Writing = {
  ...fs,
  pause: (milliseconds) => void Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, milliseconds),
};

/** Virus scanners and indexers hold a fresh file open for a moment; Windows then refuses to move it. */
export const LOCKED_ERRORS = new Set(['EPERM', 'EACCES', 'EBUSY']);
export const RETRY_DELAYS = [5, 10, 20, 40, 80, 160, 320];

export function writeFileSafely(path: string, data: string | Uint8Array, io: Writing = writing): void {
  const bytes = typeof data === 'string' ? Buffer.from(data) : data;
  quietly(() => removeLeftovers(path, io));
  // The first group tells who writes.
  const writer = process.pid.toString(16).padStart(8, '0');
  const temporary = `${path}.${writer}${randomUUID().slice(8)}.tmp`;
  const file = io.openSync(temporary, 'wx', 0o600);
  try {
    try {
      writeAll(file, bytes, io);
      io.fsyncSync(file);
    } catch (error) {
      quietly(() => io.closeSync(file));
      throw error;
    }
    io.closeSync(file);
    renamePatiently(temporary, path, io);
  } catch (error) {
    // A temporary file that can't be removed harms nobody: a later write tidies it up.
    quietly(() => io.rmSync(temporary, { force: true }));
    throw error;
  }
  flushFolder(dirname(path), io);
}

/** Writes in as many calls as it takes: the system may accept only a part of the bytes at a time. */
export function writeAll(file: number, bytes: Uint8Array, io: Pick<Writing, 'writeSync'>): void {
  for (let written = 0; written < bytes.length; ) written += io.writeSync(file, bytes, written);
}

/**
 * Removes the temporary files of writers that were killed. This process writes one file after another, so those that
 * bear its own number are old too.
 */
function removeLeftovers(path: string, io: Pick<Writing, 'readdirSync' | 'rmSync'>): void {
  const start = `${basename(path)}.`;
  for (const name of io.readdirSync(dirname(path))) {
    if (!name.startsWith(start)) continue;
    const writer = /^([0-9a-f]{8})-[0-9a-f-]{27}\.tmp$/.exec(name.slice(start.length))?.[1];
    if (writer && !isOther(Number.parseInt(writer, 16))) io.rmSync(join(dirname(path), name), { force: true });
  }
}

/** Whether another process with this id is running. */
function isOther(id: number): boolean {
  if (id === process.pid) return false;
  try {
    return process.kill(id, 0);
  } catch (error) {
    // Any other error means that the process is there, but belongs to another user.
    return (error as NodeJS.ErrnoException).code !== 'ESRCH';
  }
}

/** Tidies up after a failure: that first one is to be told, not one of the tidying. */
function quietly(tidy: () => void): void {
  try {
    tidy();
  } catch {}
}

function patiently(act: () => void, io: Pick<Writing, 'pause'>): void {
  for (const wait of RETRY_DELAYS) {
    try {
      act();
      return;
    } catch (error) {
      if (process.platform !== 'win32' || !LOCKED_ERRORS.has((error as NodeJS.ErrnoException).code ?? '')) throw error;
      io.pause(wait);
    }
  }
  act();
}

/** Moves a file or a folder, also one that a virus scanner holds open for a moment. */
export const renamePatiently = (from: string, to: string, io: Pick<Writing, 'renameSync' | 'pause'> = writing): void =>
  patiently(() => io.renameSync(from, to), io);

export const removePatiently = (path: string, io: Pick<Writing, 'rmSync' | 'pause'> = writing): void =>
  patiently(() => io.rmSync(path, { force: true }), io);

/** Makes the new name last through a power cut. Windows knows no such call and does it by itself. */
export function flushFolder(folder: string, io: Pick<Writing, 'openSync' | 'fsyncSync' | 'closeSync'> = writing): void {
  if (process.platform === 'win32') return;
  try {
    const file = io.openSync(folder, 'r');
    try {
      io.fsyncSync(file);
    } finally {
      io.closeSync(file);
    }
  } catch {
    // The file itself is complete and in place; some file systems just can't flush a folder.
  }
}
