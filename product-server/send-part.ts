// Files go out whole or in parts, so that a film can be played, and a download goes on, from anywhere in them.
import type { Readable } from 'node:stream';
import type { Reply } from './endpoint.ts';

interface Part {
  readonly start: number;
  readonly end: number;
}

/** Gives nothing where the whole file is the answer, as it is to several parts at once. */
function partOf(range = '', size: number): Part | 'outside' | undefined {
  const [, from = '', to = ''] = /^bytes=(\d*)-(\d*)$/.exec(range) ?? [];
  if (!from && !to) return undefined;
  // With an end alone, it is the last so many bytes.
  const start = from ? Number(from) : Math.max(0, size - Number(to));
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1;
  if (start >= size) return 'outside';
  return start <= end ? { start, end } : undefined;
}

/** `read` gives the bytes of the part that was asked for. */
export async function sendPart(
  { size, range, headers }: { readonly size: number; readonly range: string | undefined; readonly headers: object },
  read: (part: Part) => Readable | Promise<Readable>,
): Promise<Reply> {
  const part = partOf(range, size);
  if (part === 'outside') return { status: 416, headers: { 'Content-Range': `bytes */${size}` }, body: { ok: false } };
  const { start, end } = part ?? { start: 0, end: size - 1 };
  return {
    status: part ? 206 : 200,
    headers: {
      ...headers,
      'Accept-Ranges': 'bytes',
      'Content-Length': String(end - start + 1),
      ...(part && { 'Content-Range': `bytes ${start}-${end}/${size}` }),
    },
    body: await read({ start, end }),
  };
}
