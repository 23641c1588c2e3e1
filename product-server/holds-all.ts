/**
 * A condition for queries: each of the words, a JSON list from `searchWords`, stands somewhere in the text, which is in
 * small letters.
 */
export const holdsAll = (text: string, words: string): string =>
  `NOT EXISTS (SELECT 1 FROM json_each(${words}) AS word WHERE instr(${text}, word.value) = 0)`;
