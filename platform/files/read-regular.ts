// Reading a file of the app's own state: only a regular file, never through a link, never more than expected.
import fs from 'node:fs';

export type ReadProblem = 'missing' | 'unsafe' | 'too-big';

export class ReadError extends Error {
  readonly problem: ReadProblem;
  constructor(problem: ReadProblem, path: string, cause?: unknown) {
    super(`${problem}: ${path}`, { cause });
    this.problem = problem;
  }
}

/**
 * Reads a whole file of at most `limit` bytes.
 * The opened file must be the one that was looked at, so that nobody can swap a link in between.
 */
export function readRegularFile(path: string, limit: number): Buffer {
  let linkStats: fs.BigIntStats;
  try {
    linkStats = fs.lstatSync(path, { bigint: true });
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') throw new ReadError('missing', path, error);
    throw error;
  }
  if (!linkStats.isFile()) throw new ReadError('unsafe', path);
  if (linkStats.size > BigInt(limit)) throw new ReadError('too-big', path);
  const file = fs.openSync(path, fs.constants.O_RDONLY | (fs.constants.O_NOFOLLOW ?? 0));
  try {
    const opened = fs.fstatSync(file, { bigint: true });
    if (!opened.isFile() || opened.ino !== linkStats.ino || opened.dev !== linkStats.dev)
      throw new ReadError('unsafe', path);
    // One byte more than allowed: a file that grew meanwhile shows itself.
    const buffer = Buffer.allocUnsafe(Math.min(Number(opened.size), limit) + 1);
    let length = 0;
    for (;;) {
      const read = fs.readSync(file, buffer, length, buffer.length - length, null);
      length += read;
      if (read === 0) return buffer.subarray(0, length);
      if (length === buffer.length) throw new ReadError('too-big', path);
    }
  } finally {
    fs.closeSync(file);
  }
}
