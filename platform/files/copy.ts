import fs from 'node:fs';

/** Fails when there is something at the target already. */
export function copyExclusively(from: string, to: string, io: Pick<typeof fs, 'copyFileSync'> = fs): void {
  io.copyFileSync(from, to, fs.constants.COPYFILE_EXCL);
}
