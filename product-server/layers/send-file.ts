// Hands out stored files to those who may see them.
import { PIXELS_HEADER } from '../../app/shared/layers/picture-limits.ts';
import { type Member, Refused, type Reply, type Request } from '../endpoint.ts';
import { sendPart } from '../send-part.ts';
import type { Files, StoredFile } from './files.ts';
import { type FileRights, maySeeFile } from './rights.ts';

const fileGone = () => new Refused('Diese Datei ist nicht verfügbar.', 404);

export async function sendFile(
  files: Files,
  { url, headers }: Request,
  member: Member | undefined,
  rights: FileRights,
): Promise<Reply> {
  const stored = files.find(url.searchParams.get('file') ?? '');
  if (!stored || !maySeeFile(stored, member, rights)) throw fileGone();
  return sendStored(files, stored, headers.range);
}

/** Callers have checked who may have the file. */
export async function sendStored(
  files: Pick<Files, 'open'>,
  {
    id,
    size,
    mime,
    width,
    height,
  }: Pick<StoredFile, 'id' | 'size' | 'mime'> & Partial<Pick<StoredFile, 'width' | 'height'>>,
  range: string | undefined,
): Promise<Reply> {
  const headers = {
    'Content-Type': mime,
    'X-Content-Type-Options': 'nosniff',
    ...(width && height && { [PIXELS_HEADER]: String(width * height) }),
  };
  return sendPart({ size, range, headers }, async (part) => {
    const file = await files.open(id).catch((error) => {
      // The file was deleted a moment ago.
      throw error.code === 'ENOENT' ? fileGone() : error;
    });
    return file.createReadStream(part);
  });
}
