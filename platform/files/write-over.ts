// On a full disk nothing new fits, but what has its place can be written over.
import fs from 'node:fs';
import { readRegularFile } from './read-regular.ts';

/** Puts blanks over what stands between `start` and `end`, which are in ASCII, where the file has it. */
export function blankOut(path: string, start: string, end: string, limit: number): void {
  const bytes = readRegularFile(path, limit);
  const from = bytes.indexOf(start) + start.length;
  const to = bytes.indexOf(end, from);
  if (from < start.length || to <= from) return;
  const file = fs.openSync(path, 'r+');
  try {
    fs.writeSync(file, Buffer.alloc(to - from, ' '), 0, to - from, from);
    fs.fdatasyncSync(file);
  } finally {
    fs.closeSync(file);
  }
}
