import fs from 'node:fs';

/** Writes a file that must not be there yet, and comes back once it is on the disk. */
export function writeNewFile(path: string, data: string | Uint8Array, mode = 0o600): void {
  const file = fs.openSync(path, 'wx', mode);
  try {
    fs.writeFileSync(file, data);
    fs.fsyncSync(file);
  } finally {
    fs.closeSync(file);
  }
}
