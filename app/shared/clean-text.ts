/** What servers keep of a line of text: no control characters, no white space around it. */
export function cleanText(value: unknown, limit: number): string {
  return typeof value === 'string' ? without(/[\u0000-\u001f\u007f]/g, value, limit) : '';
}

/** Marks that turn the direction of what follows, beyond the name too, and line breaks. */
const UNFIT_FOR_NAMES = /[\p{Cc}\p{Zl}\p{Zp}\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/gu;
/** Some letters show nothing, such as fillers and the empty Braille pattern. */
const VISIBLE = /[^\p{Z}\p{M}\p{Cc}\p{Cf}\p{Default_Ignorable_Code_Point}\u2800]/u;

/** What a chat server keeps of a name; nothing when nobody could see it. */
export function cleanName(value: unknown, limit: number): string {
  if (typeof value !== 'string') return '';
  const name = without(UNFIT_FOR_NAMES, value, limit);
  return VISIBLE.test(name) ? name : '';
}

function without(unfit: RegExp, value: string, limit: number): string {
  const text = value.replace(unfit, '').trim();
  return value.length <= limit ? text : beginningOf(text, limit);
}

/**
 * Cuts a text between whole characters, as readers count them: no half emoji, no letter without its accents. They are
 * put together anew, since a piece of a long text would keep all of it in memory.
 */
export function beginningOf(text: string, limit: number): string {
  let kept = '';
  for (const { segment } of new Intl.Segmenter().segment(text)) {
    if (kept.length + segment.length > limit) break;
    kept += segment;
  }
  return kept.trimEnd();
}
