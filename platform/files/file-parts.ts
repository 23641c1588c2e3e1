// Reads a file that is too long to be held in memory at once.
import { open, stat } from 'node:fs/promises';

const PART = 65_536;

export interface FileParts {
  readonly size: number;
  /** Gives the first `length` bytes, or else as many as the file had at first: somebody may still write to it. */
  read(length?: number): AsyncIterable<Uint8Array>;
}

/** Gives nothing when the path leads to no regular file. */
export async function fileParts(path: string): Promise<FileParts | undefined> {
  // A pipe would keep its reader waiting.
  const stats = await stat(path).catch(() => undefined);
  if (!stats?.isFile()) return undefined;
  const { size } = stats;
  return {
    size,
    async *read(length = size) {
      if (length === 0) return;
      const file = await open(path);
      let bytesRead = 0;
      for await (const part of file.createReadStream({
        end: length - 1,
        highWaterMark: PART,
      }) as AsyncIterable<Buffer>) {
        bytesRead += part.length;
        yield part;
      }
      // A reader to whom more was announced would wait for it.
      if (bytesRead < length) throw new Error(`Somebody shortened ${path}`);
    },
  };
}
