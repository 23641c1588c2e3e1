// The account's mails, in the language of whoever caused them.
import { invitationText } from '../../app/shared/account/invitation-text.ts';
import { PRODUCT_HOST } from '../../app/shared/build-settings.ts';
import type { Language } from '../../app/shared/texts/language.ts';
import { type MailTexts, mailText, type OutgoingMail } from '../mail.ts';
import { KNOWN_ADDRESS, NEW_ADDRESS, OLD_ADDRESS, ONCE, REGISTRATION, RESET, SIGN_IN } from './mail-texts.ts';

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

/** For anyone who asks for an account, or a new address, where there is an account already. */
export const knownAddressMail = (to: string, language: Language): OutgoingMail => ({
  to,
  ...mailText(KNOWN_ADDRESS, language),
});

/** German, as its sender has seen it. */
export const invitationMail = (to: string, from: string, message: string, stop: string): OutgoingMail => ({
  to,
  subject: `${from} lädt dich zu Tivora ein`,
  text: `${invitationText(from, message)}

Anbieter: https://${PRODUCT_HOST}/impressum.html
Datenschutz: Deine Adresse kennen wir nur von ${from}. Wir verwenden sie für diese eine E-Mail und behalten nur einen Prüfwert, damit du keine zweite bekommst. https://${PRODUCT_HOST}/datenschutz.html
Keine Einladungen mehr: ${stop}`,
});
