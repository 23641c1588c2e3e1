// What somebody looks for in a list: each word by itself, wherever it stands, and people also as reports name them.

/** More tell nothing apart. */
const MOST_WORDS = 10;

/** In small letters, without the sign that "@name" begins with. */
export const searchWords = (text: string): string[] =>
  [
    ...new Set(
      text
        .normalize('NFC')
        .toLowerCase()
        .split(/\s+/)
        .map((word) => word.replace(/^@/, '')),
    ),
  ]
    .filter(Boolean)
    .slice(0, MOST_WORDS);

/** Each word that was typed stands somewhere in the text. */
export function holdsWords(text: string, typed: string): boolean {
  const all = text.normalize('NFC').toLowerCase();
  return searchWords(typed).every((word) => all.includes(word));
}
