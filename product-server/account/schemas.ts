// What the account's fields have to be like. The messages are for the user.
import { check, custom, exactOptional, maxLength, never, object, pipe, string, transform } from 'valibot';
import {
  EMAIL_LENGTH,
  isCode,
  isRequestId,
  isToken,
  isUserName,
  PASSWORD_BYTES,
  PASSWORD_CHARACTERS,
  PERSONAL_LENGTH,
} from '../../app/shared/account/account-limits.ts';
import { isBirthDate } from '../../app/shared/account/age.ts';
import { cleanName, cleanText } from '../../app/shared/clean-text.ts';
import type { Text } from '../../app/shared/texts/sources.ts';
import { mailAddress } from '../schemas.ts';

/** Addresses are compared in small letters, and kept like that. */
export const email = pipe(
  string(),
  maxLength(EMAIL_LENGTH, 'Bitte eine gültige E-Mail-Adresse eingeben.' satisfies Text),
  transform((text) => text.trim().toLowerCase()),
  mailAddress,
);
export const username = custom<string>(
  isUserName,
  'Bitte einen Benutzernamen mit 3 bis 24 Zeichen wählen: Buchstaben von a bis z ohne Akzente, Ziffern und, nach dem ersten Zeichen, auch _ . und -' satisfies Text,
);
export const password = pipe(
  string(),
  check((text) => Buffer.byteLength(text) <= PASSWORD_BYTES, 'Das Passwort ist zu lang.' satisfies Text),
);
const newPassword = pipe(
  password,
  check(
    (text) => [...text].length >= PASSWORD_CHARACTERS,
    'Das Passwort braucht mindestens 10 Zeichen.' satisfies Text,
  ),
);
export const passwordTwice = { password: newPassword, passwordConfirmation: string() };

export const sameTwice = <Fields extends { readonly password?: string; readonly passwordConfirmation?: string }>() =>
  check<Fields, Text>(
    (fields) => fields.password === fields.passwordConfirmation,
    'Die Passwörter stimmen nicht überein.',
  );

export const code = custom<string>(isCode, 'Bitte den sechsstelligen Code eingeben.' satisfies Text);
export const requestId = custom<string>(isRequestId);
export const challenge = custom<string>(isToken);
export const noSms = exactOptional(never('SMS-Codes sind gerade nicht verfügbar.' satisfies Text));

const plain = pipe(
  string(),
  maxLength(PERSONAL_LENGTH, 'Bitte jede Angabe auf 150 Zeichen kürzen.' satisfies Text),
  transform((text) => cleanText(text, PERSONAL_LENGTH)),
);
const name = pipe(
  plain,
  // Members who show their name show it in place of the user name.
  check((text) => cleanName(text, PERSONAL_LENGTH) !== '', 'Bitte Vor- und Nachnamen angeben.' satisfies Text),
);
export const profile = object({
  birthDate: pipe(
    string(),
    check((text) => isBirthDate(text, Date.now()), 'Bitte ein gültiges Geburtsdatum angeben.' satisfies Text),
  ),
  firstName: name,
  lastName: name,
  street: plain,
  houseNumber: plain,
  addressLine2: plain,
  postalCode: plain,
  city: plain,
  country: plain,
});
