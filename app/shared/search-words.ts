// What somebody looks for in a list: each word by itself, wherever it stands, and people also as reports name them.
import { remember } from './remember.ts';

/** More words than these tell nothing apart. */
const MOST_WORDS = 10;

/** What the Turkish İ becomes in small letters: an i, and a dot of its own that nobody types. */
const DOTTED_I = 'i\u0307';

/** A text in the form in which it is searched. What was copied elsewhere may write an umlaut as two signs. */
export const small = (text: string): string => text.normalize('NFC').toLowerCase().replaceAll(DOTTED_I, 'i');

/** The words that are looked for, in small letters and without the sign that "@name" begins with. */
export const searchWords = (text: string): string[] =>
  [
    ...new Set(
      small(text)
        .split(/\s+/)
        .map((word) => word.replace(/^@/, '')),
    ),
  ]
    .filter(Boolean)
    .slice(0, MOST_WORDS);

/** A list is gone through for the same words, thousands of names long. */
const wordsOf = remember(searchWords);

/** Each word that was typed stands somewhere in the text. */
export function holdsWords(text: string, typed: string): boolean {
  const all = small(text);
  return wordsOf(typed).every((word) => all.includes(word));
}
