// Files of any length, in pieces. Each call waits for the disk: for threads that nobody else needs.
import fs from 'node:fs';
import { type Writing, writeAll, writing } from './safe-write.ts';

const CHUNK = 1_048_576;
/** Lent to one reader at a time. A reader of another file meanwhile gets one of its own. */
let free: Buffer | undefined;

/** Reads the file piece by piece, never through a link. Each piece is only good until the next one comes. */
export function readChunks(path: string, use: (chunk: Buffer) => void): void {
  const buffer = free ?? Buffer.allocUnsafe(CHUNK);
  free = undefined;
  const file = fs.openSync(path, fs.constants.O_RDONLY | (fs.constants.O_NOFOLLOW ?? 0));
  try {
    for (;;) {
      const length = fs.readSync(file, buffer, 0, CHUNK, null);
      if (length === 0) return;
      use(buffer.subarray(0, length));
    }
  } finally {
    fs.closeSync(file);
    free = buffer;
  }
}

/** Copies into a new file, which is safely on the disk afterwards. */
export function copyChunks(from: string, to: string, copied: (bytes: number) => void, io: Writing = writing): void {
  const file = io.openSync(to, 'wx', 0o600);
  try {
    readChunks(from, (chunk) => {
      writeAll(file, chunk, io);
      copied(chunk.length);
    });
    io.fsyncSync(file);
  } finally {
    io.closeSync(file);
  }
}
