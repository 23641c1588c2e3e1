// Files that are too long for one step: each call leaves room for whatever else the app has to do.
import { constants } from 'node:fs';
import { type FileHandle, lstat, mkdir, open, rename, rm } from 'node:fs/promises';
import { setTimeout } from 'node:timers/promises';
import { LOCKED_ERRORS, RETRY_DELAYS } from './safe-write.ts';

export type LongFile = Pick<FileHandle, 'read' | 'write' | 'truncate' | 'sync' | 'stat' | 'close'>;

/** What tells a file apart from all others, whatever name leads to it. */
export interface FileLook {
  readonly size: number;
  /** A regular file that no other name leads to. */
  readonly single: boolean;
  readonly device: bigint;
  /** A `bigint`, because Windows' own are too long for a `number`. */
  readonly inode: bigint;
}

const lookOf = (stats: Awaited<ReturnType<typeof bigStats>>): FileLook => ({
  size: Number(stats.size),
  single: stats.isFile() && stats.nlink === 1n,
  device: stats.dev,
  inode: stats.ino,
});
const bigStats = (path: string) => lstat(path, { bigint: true });

/** Looks at a link itself, never at what it leads to. Gives nothing when there is nothing at that path. */
export async function lookAt(path: string): Promise<FileLook | undefined> {
  try {
    return lookOf(await bigStats(path));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined;
    throw error;
  }
}

export const lookInto = async (file: LongFile): Promise<FileLook> => lookOf(await file.stat({ bigint: true }));

const MODES = {
  read: constants.O_RDONLY,
  change: constants.O_RDWR,
  /** Fails when there is something at that path already. */
  create: constants.O_RDWR | constants.O_CREAT | constants.O_EXCL,
};
export type LongFileMode = keyof typeof MODES;

export async function openLongFile(path: string, mode: LongFileMode): Promise<{ file: LongFile; look: FileLook }> {
  const file = await open(path, MODES[mode] | (constants.O_NOFOLLOW ?? 0), 0o600);
  try {
    return { file, look: await lookInto(file) };
  } catch (error) {
    await file.close();
    throw error;
  }
}

export const makeFolder = (path: string): Promise<unknown> => mkdir(path, { recursive: true, mode: 0o700 });
export const removeFile = (path: string): Promise<void> => rm(path, { force: true });

/** Replaces whatever is at `to`. */
export async function moveFile(from: string, to: string): Promise<void> {
  for (const wait of RETRY_DELAYS) {
    try {
      return await rename(from, to);
    } catch (error) {
      if (process.platform !== 'win32' || !LOCKED_ERRORS.has((error as NodeJS.ErrnoException).code ?? '')) throw error;
      await setTimeout(wait);
    }
  }
  await rename(from, to);
}
