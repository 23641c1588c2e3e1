// One server for each folder. Two would store files, sign-ins and backups past each other, and each would take the roles
// that the other was started with. A small file of its own is held by a transaction that never ends: the system lets go
// of it with the process, however that ends.
import { mkdirSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setTimeout as pause } from 'node:timers/promises';

/** In milliseconds. A server that ends has this long, as when the app starts itself anew. */
const TIMEOUT = 10_000;
const POLL_INTERVAL = 100;

/** Its message is for whoever started the server. */
export class FolderInUse extends Error {
  constructor(folder: string) {
    super(`The server doesn't start: another one runs on its folder, and each folder has only one.
  Folder: ${resolve(folder)}
Stop the other one first, or give this one a folder of its own.`);
  }
}

const BUSY = 5;
/** The error code of SQLite, without the part that only tells details. */
export const codeOf = (error: unknown): number => ((error as { errcode?: number }).errcode ?? 0) & 255;

export interface FolderLock {
  release(): void;
}

/** Comes back with the lock once the folder is free. Until then, nothing is written there but the lock's own file. */
export async function lockFolder(folder: string, timeout = TIMEOUT): Promise<FolderLock> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const end = performance.now() + timeout;
  for (;;) {
    const lock = tryLock(folder);
    if (lock) return lock;
    if (performance.now() >= end) throw new FolderInUse(folder);
    await pause(POLL_INTERVAL);
  }
}

function tryLock(folder: string): FolderLock | undefined {
  let file: DatabaseSync | undefined;
  try {
    file = new DatabaseSync(join(folder, 'in-use.sqlite'));
    // This file never gets any content: a full disk is no reason to fail.
    file.exec('PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE');
    return { release: () => void (file?.isOpen && file.close()) };
  } catch (error) {
    file?.close();
    if (codeOf(error) === BUSY) return undefined;
    // Where not even this file can be made, the disk is full: nobody could start a second server with a use for it.
    console.error(`Nothing keeps a second server from this folder: ${error}`);
    return { release() {} };
  }
}
