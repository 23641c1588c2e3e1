// E-mail addresses in what people type, and in the files that their address books write.
import { EMAIL_LENGTH } from './account-limits.ts';

const WORD = '[^\\s@<>\\p{Cc}]+';
/**
 * For an input's `pattern`, which always means the whole text. Without it, browsers take "jo@gmailcom", too, and its
 * owner would wait for a mail that never comes.
 */
export const MAIL_ADDRESS_PATTERN = `${WORD}@${WORD}\\.${WORD}`;
const ADDRESS = new RegExp(`^${MAIL_ADDRESS_PATTERN}$`, 'u');

export const isMailAddress = (text: string): boolean => text.length <= EMAIL_LENGTH && ADDRESS.test(text);

/** The addresses of a typed list, in small letters and each only once. */
export const splitAddresses = (text: string): string[] => [
  ...new Set(
    text
      .toLowerCase()
      .split(/[\s,;]+/)
      .filter(Boolean),
  ),
];

const BEFORE = new Set("abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789.!#$%&'*+/?^_`{|}~-");
const BEHIND = /[a-z0-9.-]+\.[a-z]{2,}/iy;

/**
 * All addresses in a text, as they stand there. It looks outwards from each "@": a photo in a contact file is a word of
 * a million letters, and a search that tries each of them as a beginning would take minutes.
 */
export function mailAddressesIn(text: string): string[] {
  const addresses: string[] = [];
  let end = 0;
  for (let at = text.indexOf('@'); at >= 0; at = text.indexOf('@', at + 1)) {
    let start = at;
    while (start > end && BEFORE.has(text.charAt(start - 1))) start--;
    if (start === at) continue;
    BEHIND.lastIndex = at + 1;
    const [domain] = BEHIND.exec(text) ?? [];
    if (!domain) continue;
    end = at + 1 + domain.length;
    addresses.push(text.slice(start, end));
  }
  return addresses;
}
