import fs from 'node:fs';
import { dirname } from 'node:path';

/** Appends a line. A log that has grown past the limit becomes the one previous generation first. */
export function appendLine(path: string, line: string, limit: number): void {
  fs.mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
  const size = fs.statSync(path, { throwIfNoEntry: false })?.size ?? 0;
  if (size > limit) fs.renameSync(path, `${path}.previous`);
  fs.appendFileSync(path, `${line}\n`, { mode: 0o600 });
}
