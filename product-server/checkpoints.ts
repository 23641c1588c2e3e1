// Checkpoints: once a second, what was written moves from the database's log to its final place. That can take long on a
// busy disk, so a read thread does it. SQLite begins the log anew only at a moment when all of it was moved, nobody reads
// there, and nobody has written since. While many write there is none, and the log would fill the disk: so once it is
// long, whoever writes waits for such a moment.
import { closeSync, fdatasync, openSync } from 'node:fs';
import type { DatabaseSync } from 'node:sqlite';
import { setTimeout as sleep } from 'node:timers/promises';
import { promisify } from 'node:util';
import type { Read } from './read-thread.ts';

/** In milliseconds. */
const INTERVAL = 1000;
/** In pages of 4 KB: from this length on, the log is to begin anew, unless so much of it can't be moved yet. */
const LONG = 12_000;
const MUCH = 2000;
/** How often it is tried to leave little for that moment, and to have it. */
const ROUNDS = 2;
const TRIES = 10;
/** In milliseconds: by then, most of those who had begun to write or to read have ended. */
const SOON = 5;

export interface Checkpoints {
  /** Whoever may write waits for it first. */
  writable(): Promise<void> | undefined;
  /** Only after the database: closing its file ends its locks. */
  close(): void;
}

/** `read` asks a thread that may wait for the disk. */
export function createCheckpoints(database: DatabaseSync, file: string, read: Read): Checkpoints {
  const changes = database.prepare('SELECT total_changes() AS count');
  const beginAnew = database.prepare('PRAGMA wal_checkpoint(RESTART)');
  const place = openSync(file, 'r+');
  const sync = promisify(fdatasync);
  let pause: Promise<void> | undefined;
  /** How many changes there were when all was moved last: the next one begins the log anew. */
  let movedUntil: unknown;

  async function move(): Promise<{ readonly length: number; readonly left: number }> {
    const [row] = await read('PRAGMA wal_checkpoint(PASSIVE)');
    const length = Number(row?.log);
    return { length, left: length - Number(row?.checkpointed) };
  }

  async function moveRest(): Promise<void> {
    for (let count = 0; count < TRIES; count++) {
      await sleep(SOON);
      const before = changes.get()?.count;
      const { left } = await move();
      // If anything were left to move, it would happen here, and everybody would wait for the disk.
      if (left === 0 && changes.get()?.count === before && beginAnew.get()?.busy === 0) {
        movedUntil = before;
        return;
      }
    }
  }

  async function look(): Promise<void> {
    if ((await move()).length < LONG || changes.get()?.count === movedUntil) return;
    for (let round = 0; round < ROUNDS; round++) {
      // Else all that was ever moved would have to come onto the disk while requests wait.
      await sync(place);
      // Somebody reads for long, such as a backup: nobody waits for that.
      if ((await move()).left > MUCH) return;
    }
    pause = moveRest();
    await pause;
  }

  let looking: Promise<void> | undefined;
  const timer = setInterval(() => {
    // Where the disk is full, what was written is safe where it is, and a later time will do.
    looking ??= look()
      .catch(() => {})
      .finally(() => {
        pause = looking = undefined;
      });
  }, INTERVAL).unref();

  return {
    writable: () => pause?.catch(() => {}),
    close() {
      clearInterval(timer);
      closeSync(place);
    },
  };
}
