// The account's mails, in the language of whoever caused them.
import { invitationText } from '../../app/shared/account/invitation-text.ts';
import { pageAddress } from '../../app/shared/site-pages.ts';
import type { Language } from '../../app/shared/texts/language.ts';
import { type MailTexts, mailText, type OutgoingMail } from '../mail.ts';
import {
  INVITATION,
  KNOWN_ADDRESS,
  NEW_ADDRESS,
  OLD_ADDRESS,
  ONCE,
  REGISTRATION,
  RESET,
  SIGN_IN,
} from './mail-texts.ts';

const withCode =
  (words: MailTexts) =>
  (to: string, code: string, language: Language): OutgoingMail => ({
    to,
    ...mailText(words, language, { code, once: ONCE[language] }),
    code,
  });

export const signInMail = withCode(SIGN_IN);
export const registrationMail = withCode(REGISTRATION);
export const resetMail = withCode(RESET);
export const oldAddressMail = withCode(OLD_ADDRESS);
export const newAddressMail = withCode(NEW_ADDRESS);

/** The mail for anyone who asks for an account, or a new address, where there is an account already. */
export const knownAddressMail = (to: string, language: Language): OutgoingMail => ({
  to,
  ...mailText(KNOWN_ADDRESS, language),
});

/**
 * Members may be called "boese.com", and mail programs would make a link of that. The invisible sign behind the point
 * keeps it a name.
 */
const withoutLink = (username: string): string => username.replaceAll('.', '.\u2060');

/** The invitation as its sender has seen it, with the small print below. */
export function invitationMail(
  to: string,
  { from, message, language, stop }: Record<'from' | 'message' | 'stop', string> & { readonly language: Language },
): OutgoingMail {
  const name = withoutLink(from);
  const words = mailText(INVITATION, language, {
    from: name,
    letter: invitationText(name, message, language),
    provider: pageAddress('impressum', language),
    privacy: pageAddress('datenschutz', language),
    stop,
  });
  return { to, ...words };
}
