// What the account's mails say.
import { PRODUCT_HOST } from '../../app/shared/build-settings.ts';
import type { Letter } from '../mail.ts';

const ONCE = 'Er gilt 10 Minuten und nur einmal.';

const withCode =
  (subject: string, before: string, after: string) =>
  (to: string, code: string): Letter => ({
    to,
    subject,
    text: `${before} ${code}\n${ONCE}\n\n${after}`,
    code,
  });

export const signInLetter = withCode(
  'Dein Anmeldecode für Tivora',
  'Mit diesem Code meldest du dich an:',
  'Du wolltest dich nicht anmelden? Dann ist nichts zu tun: Ohne den Code kommt niemand in dein Konto.',
);
export const registrationLetter = withCode(
  'Willkommen bei Tivora',
  'Mit diesem Code bestätigst du dein Konto:',
  'Du hast kein Konto erstellt? Dann ist nichts zu tun: Ohne den Code entsteht keines.',
);
export const resetLetter = withCode(
  'Neues Passwort für Tivora',
  'Mit diesem Code legst du ein neues Passwort fest:',
  'Du wolltest kein neues Passwort? Dann ist nichts zu tun: Dein bisheriges gilt weiter.',
);
export const oldAddressLetter = withCode(
  'Deine E-Mail-Adresse bei Tivora soll sich ändern',
  'Mit diesem Code stimmst du zu:',
  'Du wolltest deine Adresse nicht ändern? Dann gib den Code nicht weiter und ändere dein Passwort: Jemand kennt es.',
);
export const newAddressLetter = withCode(
  'Deine neue E-Mail-Adresse bei Tivora',
  'Mit diesem Code bestätigst du die Adresse:',
  'Du kennst Tivora nicht? Dann hat sich jemand vertippt, und es ist nichts zu tun.',
);

/** For who asks for an account, or a new address, where there is an account already. */
export const knownAddressLetter = (to: string): Letter => ({
  to,
  subject: 'Du hast schon ein Konto bei Tivora',
  text: `Jemand wollte diese Adresse für ein Konto bei Tivora verwenden. Es gibt schon eines mit ihr.

Du warst das? Melde dich mit einem Code an, oder wähle „Passwort vergessen?“.
Du warst es nicht? Dann ist nichts zu tun: Dein Konto bleibt, wie es ist.`,
});

/** What a member says to a friend who has none of their own words. */
const INVITATION =
  'Das Web ist spannender, wenn wir es gemeinsam entdecken. Komm zu Tivora: Triff Menschen auf derselben Webseite, tausche dich im Chat aus und hinterlasse deine Meinung im Second Layer. Lass uns die nächste Unterhaltung starten!';

export const invitationLetter = (to: string, from: string, message: string, stop: string): Letter => ({
  to,
  subject: `${from} lädt dich zu Tivora ein`,
  text: `${from} schreibt dir:

${message || INVITATION}

Dein Einstieg: https://${PRODUCT_HOST}/mitmachen.html
Kostenlos und ohne Registrierung direkt im Browser starten.

Anbieter: https://${PRODUCT_HOST}/impressum.html
Datenschutz: Deine Adresse kennen wir nur von ${from}. Wir verwenden sie für diese eine E-Mail und behalten nur einen Prüfwert, damit du keine zweite bekommst. https://${PRODUCT_HOST}/datenschutz.html
Keine Einladungen mehr: ${stop}`,
});
