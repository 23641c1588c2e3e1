// On a full disk nothing new fits, but what has its place can be written over.
import fs from 'node:fs';
import { readRegularFile } from './read-regular.ts';

/**
 * Changes one value in a file of indented JSON. `path` names it and what it stands in: `['profiles', 'paused']`.
 * Nothing happens when the file has no such value, or the new one is longer than the old one.
 */
export function writeOver(file: string, path: readonly string[], value: unknown, limit: number): void {
  const text = readRegularFile(file, limit).toString('latin1');
  let at = 0;
  for (const name of path) {
    const found = text.indexOf(`"${name}": `, at);
    if (found < 0) return;
    at = found + name.length + 4;
  }
  const [before = ''] = /^[^,\n]*/.exec(text.slice(at)) ?? [];
  const after = JSON.stringify(value).padEnd(before.length);
  if (after.length > before.length || after === before) return;
  const opened = fs.openSync(file, 'r+');
  try {
    fs.writeSync(opened, after, at, 'latin1');
    fs.fdatasyncSync(opened);
  } finally {
    fs.closeSync(opened);
  }
}
