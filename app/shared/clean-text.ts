/** What a chat server keeps of a message: no control characters, no white space around it. */
export function cleanText(value: unknown, limit: number): string {
  if (typeof value !== 'string') return '';
  return cut(value.replace(/[\u0000-\u001f\u007f]/g, '').trim(), limit);
}

/** Marks that turn the direction of what follows, beyond the name too, and line breaks. */
const UNFIT_FOR_NAMES = /[\p{Cc}\p{Zl}\p{Zp}\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/gu;
/** Some letters show nothing, such as fillers and the empty Braille pattern. */
const VISIBLE = /[^\p{Z}\p{M}\p{Cc}\p{Cf}\p{Default_Ignorable_Code_Point}\u2800]/u;

/** What a chat server keeps of a name; nothing when nobody could see it. */
export function cleanName(value: unknown, limit: number): string {
  if (typeof value !== 'string') return '';
  const name = cut(value.replace(UNFIT_FOR_NAMES, '').trim(), limit);
  return VISIBLE.test(name) ? name : '';
}

/** Only whole characters, as readers count them: no half emoji, no letter without its accents. */
function cut(text: string, limit: number): string {
  if (text.length <= limit) return text;
  let end = 0;
  for (const { index, segment } of new Intl.Segmenter().segment(text)) {
    if (index + segment.length > limit) break;
    end = index + segment.length;
  }
  return text.slice(0, end).trimEnd();
}
