// Guards for folders that are about to move.
import { chmodSync, existsSync, lstatSync, realpathSync } from 'node:fs';
import { instanceCalls } from './instance-lock.ts';

export const keepToUser = (folder: string): void => chmodSync(folder, 0o700);

/** Whether the path leads to a folder, and through no link. Gives nothing when there is nothing at that path. */
export function isRealFolder(path: string): boolean | undefined {
  if (!lstatSync(path, { throwIfNoEntry: false })) return undefined;
  return realpathSync.native(path) === path && lstatSync(path).isDirectory();
}

/** Keeps apps out of these folders until this thread ends. False when one of them has an app already. */
export function createHold(): (folders: readonly string[]) => boolean {
  // For the system, a second lock of our own is as good as somebody else's.
  const held = new Set<string>();
  return (folders) =>
    folders.every((folder) => {
      if (held.has(folder) || !existsSync(folder)) return true;
      if (!instanceCalls.lock(folder)) return false;
      held.add(folder);
      return true;
    });
}
