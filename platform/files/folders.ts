// Folders and what lies in them. Links are seen as links and never followed.
import fs from 'node:fs';
import { dirname } from 'node:path';

export interface Entry {
  readonly kind: 'file' | 'folder' | 'other';
  /** Whether it is a link; its kind is then `other`. */
  readonly link: boolean;
  readonly size: number;
  /** Milliseconds since 1970. */
  readonly changedAt: number;
}

/** Gives nothing when there is nothing at that path. */
export function entryAt(path: string): Entry | undefined {
  const stats = fs.lstatSync(path, { throwIfNoEntry: false });
  if (!stats) return undefined;
  const kind = stats.isFile() ? 'file' : stats.isDirectory() ? 'folder' : 'other';
  return { kind, link: stats.isSymbolicLink(), size: stats.size, changedAt: stats.mtimeMs };
}

export const listFolder = (path: string): string[] => fs.readdirSync(path);

/** Gives no names where there is no folder. Fails for one that can't be read: nobody may take it for an empty one. */
export function namesThere(path: string): string[] {
  try {
    return listFolder(path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return [];
    throw error;
  }
}

/** Gives no names where there is no folder, nor where this user may not read it. */
export function namesIn(path: string): string[] {
  try {
    return listFolder(path);
  } catch {
    return [];
  }
}

export function ensureFolder(path: string): void {
  fs.mkdirSync(path, { recursive: true, mode: 0o700 });
}

export function removeFolder(path: string): void {
  fs.rmSync(path, { recursive: true, force: true, maxRetries: 5, retryDelay: 50 });
}

export const makeTemporaryFolder = (prefix: string): string => fs.mkdtempSync(prefix);

/** How many bytes this user may still write to the disk that the path lies on. */
export function freeSpace(path: string): number {
  const { bavail, bsize } = fs.statfsSync(path);
  return bavail * bsize;
}

/** Tells a file apart from all others, and from itself before any change. Only regular files have one. */
export function fingerprint(path: string): string | undefined {
  const stats = fs.lstatSync(path, { bigint: true, throwIfNoEntry: false });
  return stats?.isFile() ? [stats.dev, stats.ino, stats.size, stats.mtimeNs].join(':') : undefined;
}

/** Whose a file is, by their number. One that is missing, or out of sight, is its folder's. */
export function ownerOf(path: string): number {
  try {
    return fs.lstatSync(path).uid;
  } catch {
    return ownerOf(dirname(path));
  }
}
