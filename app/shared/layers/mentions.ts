// Names in a text that call somebody: "@Mira". They may begin anywhere, also inside a word.
import { addressesIn } from '../addresses/addresses-in-text.ts';

/** What ends a sentence is no part of the name. */
const MENTION = /(@[A-Za-z\d][\w.-]{1,22}\w)/;

/** Other words and mentions by turns, the first and the last being words. */
export const splitMentions = (words: string): string[] => words.split(MENTION);

/** Each mentioned name once, as it is written first. An address with an "@" in it is somebody's page elsewhere. */
export function mentionsIn(text: string): string[] {
  let words = text;
  for (const { address } of addressesIn(text)) words = words.replace(address, ' ');
  const names = new Map<string, string>();
  for (const mention of splitMentions(words).filter((_, place) => place % 2)) {
    const name = mention.slice(1);
    if (!names.has(name.toLowerCase())) names.set(name.toLowerCase(), name);
  }
  return [...names.values()];
}
