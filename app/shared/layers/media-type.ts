// What a file is, its first bytes tell: names are often wrong, and a picture under a film's name would leave the
// device with the place and the time at which it was taken.

export const UPLOAD_BYTES = 26_214_400;
/** How many of a file's first bytes are enough. */
export const HEAD_BYTES = 64;

/** What a Second Layer takes. */
export type LayerMediaType = 'image/png' | 'image/jpeg' | 'image/webp' | 'image/gif' | 'video/mp4' | 'video/webm';

/** Pictures and sounds in the same wrapping as films. */
const NO_FILMS = /^(?:hei|hev|mif|msf|avi|qt|M4A|M4B|M4P)/;

export function mediaTypeOf(head: Uint8Array): LayerMediaType | undefined {
  const text = String.fromCharCode(...head.subarray(0, HEAD_BYTES));
  if (text.startsWith('\x89PNG\r\n\x1a\n')) return 'image/png';
  if (text.startsWith('\xff\xd8\xff')) return 'image/jpeg';
  if (/^GIF8[79]a/.test(text)) return 'image/gif';
  if (text.startsWith('RIFF') && text.startsWith('WEBP', 8)) return 'image/webp';
  if (text.startsWith('\x1aE\xdf\xa3') && text.includes('webm')) return 'video/webm';
  if (text.startsWith('ftyp', 4) && !NO_FILMS.test(text.slice(8))) return 'video/mp4';
  return undefined;
}
