// Hands out stored files, whole or in parts, so that a film can be played from anywhere in it.
import { type Member, Refused, type Reply, type Request } from '../endpoint.ts';
import type { Files, StoredFile } from './files.ts';
import { type FileRights, maySeeFile } from './rights.ts';

const gone = () => new Refused('Diese Datei ist nicht verfügbar.', 404);

export async function sendFile(
  files: Files,
  { url, headers }: Request,
  member: Member | undefined,
  rights: FileRights,
): Promise<Reply> {
  const stored = files.find(url.searchParams.get('file') ?? '');
  if (!stored || !maySeeFile(stored, member, rights)) throw gone();
  return sendStored(files, stored, headers.range);
}

/** Who may have it is asked before. */
export async function sendStored(
  files: Pick<Files, 'open'>,
  { id, size, mime }: Pick<StoredFile, 'id' | 'size' | 'mime'>,
  range: string | undefined,
): Promise<Reply> {
  const part = partOf(range, size);
  if (part === 'outside') {
    return { status: 416, headers: { 'Content-Range': `bytes */${size}` }, body: { ok: false } };
  }
  const { start = 0, end = size - 1 } = part ?? {};
  const file = await files.open(id).catch((error) => {
    // It was deleted a moment ago.
    throw error.code === 'ENOENT' ? gone() : error;
  });
  return {
    status: part ? 206 : 200,
    headers: {
      'Content-Type': mime,
      'X-Content-Type-Options': 'nosniff',
      'Accept-Ranges': 'bytes',
      'Content-Length': String(end - start + 1),
      ...(part ? { 'Content-Range': `bytes ${start}-${end}/${size}` } : {}),
    },
    body: file.createReadStream({ start, end }),
  };
}

/** Nothing for the whole file, which is also the answer to several parts at once. */
export function partOf(range = '', size: number): { start: number; end: number } | 'outside' | undefined {
  const [, from = '', to = ''] = /^bytes=(\d*)-(\d*)$/.exec(range) ?? [];
  if (!from && !to) return undefined;
  // With an end alone, it is the last so many bytes.
  const start = from ? Number(from) : Math.max(0, size - Number(to));
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1;
  if (start >= size) return 'outside';
  return start <= end ? { start, end } : undefined;
}
