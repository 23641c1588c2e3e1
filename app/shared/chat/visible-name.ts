/** Characters that turn the reading direction, or control something else. */
const CONTROL = /[\p{Cc}\u061c\u200e\u200f\u2028\u2029\u202a-\u202e\u2066-\u2069]/gu;
/** Blank, or drawn as nothing; the last is an empty Braille cell. */
const UNSEEN = /^[\p{Z}\p{C}\p{Default_Ignorable_Code_Point}\u2800]*$/u;

/** A person's name as it can be shown; empty when nobody could see it. */
export function visibleName(name: string): string {
  const shown = name.replace(CONTROL, '').trim();
  return UNSEEN.test(shown) ? '' : shown;
}
