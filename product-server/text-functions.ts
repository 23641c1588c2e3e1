// What SQLite doesn't know about texts and addresses. Each thread that asks the database has these functions.
import type { DatabaseSync } from 'node:sqlite';
import { domainToUnicode } from 'node:url';
import { small as smallText } from '../app/shared/search-words.ts';
import { mayFind, mayTell } from './address-disclosure.ts';

/** SQLite's own `lower` knows no umlauts. */
export const small = (text: unknown): string => smallText(String(text ?? ''));

/** A text as it is compared, without accents: in a list, "Öl" stands beside "Ohr", and not after "Zoo". */
export const sorted = (text: unknown): string =>
  small(text).normalize('NFD').replace(/\p{M}/gu, '').replaceAll('ß', 'ss');

/** An address as people read it: it is kept as networks write it. */
function readable(address: unknown): string {
  const text = String(address ?? '');
  const { hostname = '' } = text.includes('xn--') ? (URL.parse(text) ?? {}) : {};
  const named = hostname ? text.replace(hostname, () => domainToUnicode(hostname)) : text;
  try {
    return small(decodeURI(named));
  } catch {
    return small(named);
  }
}

export function addTextFunctions(database: DatabaseSync): void {
  for (const each of [small, sorted, readable]) database.function(each.name, { deterministic: true }, each);
  for (const [name, answer] of Object.entries({ mayFind, mayTell })) {
    database.function(name, { deterministic: true }, (address) => Number(answer(String(address))));
  }
}
