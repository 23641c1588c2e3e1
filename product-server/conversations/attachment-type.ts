// What a file in a conversation is: its bytes tell, never its name alone.
import { HEAD_BYTES, mediaTypeOf } from '../../app/shared/layers/media-type.ts';
import type { ReadAt } from '../layers/picture-size.ts';

const OFFICE = 'application/vnd.openxmlformats-officedocument.';
/** The part that each kind of document has inside, and no other has. */
const OFFICE_PARTS = [
  ['word/document.xml', `${OFFICE}wordprocessingml.document`],
  ['xl/workbook.xml', `${OFFICE}spreadsheetml.sheet`],
  ['ppt/presentation.xml', `${OFFICE}presentationml.presentation`],
] as const;
/** In bytes: how far into a film or a recording it says what is in it. */
const TRACKS = 65_536;
const MOST_NAMES = 1_048_576;
/** In bytes: the end of an archive is its own record, and at most this much of a comment. */
const ARCHIVE_END = 65_557;

export async function attachmentType(name: string, size: number, read: ReadAt): Promise<string | undefined> {
  const head = (await read(0, HEAD_BYTES)).toString('latin1');
  const medium = mediaTypeOf(Buffer.from(head, 'latin1'));
  if (medium === 'video/webm') {
    const tracks = (await read(0, TRACKS)).toString('latin1');
    return /V_(?:VP8|VP9|AV1)/.test(tracks) || !/A_(?:OPUS|VORBIS)/.test(tracks) ? medium : 'audio/webm';
  }
  if (medium) return medium;
  if (head.startsWith('%PDF-')) return 'application/pdf';
  if (head.startsWith('OggS')) return 'audio/ogg';
  if (head.startsWith('RIFF') && head.startsWith('WAVE', 8)) return 'audio/wav';
  if (/^.{4}ftypM4[AB]/s.test(head)) return 'audio/mp4';
  if (head.startsWith('ID3') || /^\xff[\xe2\xe3\xf2\xf3\xfa\xfb]/.test(head)) return 'audio/mpeg';
  if (head.startsWith('PK\x03\x04')) return await officeType(size, read);
  return /\.txt$/i.test(name) && isText(await read(0, TRACKS)) ? 'text/plain' : undefined;
}

async function officeType(size: number, read: ReadAt): Promise<string | undefined> {
  const end = await read(Math.max(0, size - ARCHIVE_END), ARCHIVE_END);
  const at = end.lastIndexOf('PK\x05\x06', undefined, 'latin1');
  if (at < 0 || at + 20 > end.length) return undefined;
  const names = await read(end.readUInt32LE(at + 16), Math.min(end.readUInt32LE(at + 12), MOST_NAMES));
  return OFFICE_PARTS.find(([part]) => names.includes(part))?.[1];
}

/** Text may be in one of the older alphabets, too; all have their control signs in common. */
function isText(bytes: Buffer): boolean {
  return bytes.every((byte) => byte >= 32 || (byte >= 9 && byte <= 13));
}
