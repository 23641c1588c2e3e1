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

/** For queries: each of the words, a JSON list, stands somewhere in the text, which is in small letters. */
export const holdsAll = (text: string, words: string): string =>
  `NOT EXISTS (SELECT 1 FROM json_each(${words}) AS word WHERE instr(${text}, word.value) = 0)`;
