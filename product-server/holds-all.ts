/**
 * A condition for queries: each of the words, a JSON list from `searchWords`, stands somewhere in the text, which is in
 * small letters.
 */
export const holdsAll = (text: string, words: string): string =>
  `NOT EXISTS (SELECT 1 FROM json_each(${words}) AS word WHERE instr(${text}, word.value) = 0)`;

/**
 * The same for a text as it is written. The first condition is quick, and leaves little for the second: `pattern` is
 * `patternOfLongest` of the words.
 */
export const smallHoldsAll = (text: string, words: string, pattern: string): string =>
  `${text} LIKE ${pattern} AND ${holdsAll(`small(${text})`, words)}`;

/**
 * Letters that aren't plain stand for any: their small form differs, or they would mean something else. An i may be an
 * İ.
 */
export function patternOfLongest(words: readonly string[]): string {
  const [longest = ''] = words.toSorted((one, other) => other.length - one.length);
  return `%${longest.replace(/[^a-z0-9 .@-]/gu, '%').replaceAll('i', '_')}%`;
}
