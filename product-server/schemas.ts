// Schemas that the fields of many actions share.
import { domainToASCII } from 'node:url';
import {
  check,
  integer,
  maxLength,
  maxValue,
  minValue,
  number,
  picklist,
  pipe,
  regex,
  rfcEmail,
  string,
  transform,
  trim,
} from 'valibot';
import { AUDIENCES } from '../app/shared/people/profile.ts';
import type { Text } from '../app/shared/texts/sources.ts';

export const layerId = pipe(string(), regex(/^[0-9a-f]{64}$/));
/** The id of everything else that has one. */
export const id = pipe(string(), regex(/^[0-9a-f]{32}$/));
export const whole = (least: number, most: number, message?: Text) =>
  pipe(number(message), integer(message), minValue(least, message), maxValue(most, message));
export const text = (most: number) => pipe(string(), maxLength(most));
/** How much of a list was given before. */
export const offset = whole(0, Number.MAX_SAFE_INTEGER);
/** The revision of something that others may have changed since it was read. */
export const revision = whole(0, Number.MAX_SAFE_INTEGER);

/**
 * The address as mail servers know it. Some browsers write a domain with umlauts anew for them, others send it as it
 * was typed.
 */
export function asMailed(address: string): string {
  const at = address.lastIndexOf('@') + 1;
  const domain = address.slice(at);
  return at > 0 && /\P{ASCII}/u.test(domain) ? address.slice(0, at) + (domainToASCII(domain) || domain) : address;
}
/** Anyone who has an account with it can use it everywhere. */
export const mailAddress = pipe(
  string(),
  transform(asMailed),
  rfcEmail('Bitte eine gültige E-Mail-Adresse eingeben.' satisfies Text),
);

/** Who may read something of a profile. */
export const audience = picklist(AUDIENCES);
export const short = (length: number) =>
  pipe(string(), maxLength(length, 'Eine deiner Angaben ist zu lang.' satisfies Text));
const isLink = (text: string) => /^https?:$/.test(URL.parse(text)?.protocol ?? '');
export const link = (length: number) =>
  pipe(
    short(length),
    trim(),
    check(
      (text) => text === '' || isLink(text),
      'Bitte Webadressen mit http:// oder https:// beginnen.' satisfies Text,
    ),
  );
