import fs from 'node:fs';
import { cp } from 'node:fs/promises';

/** Fails when there is something at the target already. */
export function copyExclusively(from: string, to: string): void {
  fs.copyFileSync(from, to, fs.constants.COPYFILE_EXCL);
}

/** Replaces files of the same name and leaves others where they are. */
export const copyFolder = (from: string, to: string): Promise<void> => cp(from, to, { recursive: true });
