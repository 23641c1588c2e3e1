// Which files can be saved, and under which names: such as every system takes them, Windows' rules being the narrowest.

const ENDINGS: Readonly<Record<string, string>> = {
  'application/pdf': '.pdf',
  'text/plain': '.txt',
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document': '.docx',
  'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet': '.xlsx',
  'application/vnd.openxmlformats-officedocument.presentationml.presentation': '.pptx',
  'image/png': '.png',
  'image/jpeg': '.jpg',
  'image/webp': '.webp',
  'image/gif': '.gif',
  'video/mp4': '.mp4',
  'video/webm': '.webm',
  'audio/webm': '.webm',
  'audio/ogg': '.ogg',
  'audio/mpeg': '.mp3',
  'audio/wav': '.wav',
  'audio/x-wav': '.wav',
  'audio/mp4': '.m4a',
  'audio/x-m4a': '.m4a',
};

const LENGTH = 140;
/** Names of Windows' devices, whatever follows the dot. */
const RESERVED = /^(?:con|prn|aux|nul|com\d|lpt\d)\s*(?:\.|$)/i;

export const endingOf = (type: string): string | undefined =>
  Object.hasOwn(ENDINGS, type) ? ENDINGS[type] : undefined;

/** The name under which a file is saved. `ending` is that of its real type. */
export function attachmentName(name: unknown, ending: string): string {
  const given = typeof name === 'string' ? name : '';
  const clean = given.replace(/[<>:"/\\|?*\u0000-\u001f]/g, '_');
  const stem = (
    clean.toLowerCase().endsWith(ending) ? clean.slice(0, -ending.length) : clean.replace(/(?<=.)\.[^.]*$/, '')
  )
    .slice(0, LENGTH - ending.length)
    // Half a character may be left where it was cut.
    .replace(/\p{Cs}/gu, '')
    .replace(/[. ]+$/, '');
  const whole = (stem || 'Anhang') + ending;
  return RESERVED.test(whole) ? `Anhang-${whole}` : whole;
}
