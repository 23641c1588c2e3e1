// What an invitation says: the mail and its preview show the same, in German.
import { PRODUCT_HOST } from '../build-settings.ts';

export const JOIN_PAGE = `https://${PRODUCT_HOST}/mitmachen.html`;

/** For members who have no words of their own for their friends. */
export const OUR_WORDS =
  'Das Web ist spannender, wenn wir es gemeinsam entdecken. Komm zu Tivora: Triff Menschen auf derselben Webseite, tausche dich im Chat aus und hinterlasse deine Meinung im Second Layer. Lass uns die nächste Unterhaltung starten!';

const WAY_IN =
  'Kostenlos und ohne Registrierung, mit der Tivora-App für Windows. Öffentliche Webseiten-Chats und Second Layer an einem Ort. Für persönliche und Gruppenunterhaltungen brauchst du ein kostenloses Konto. Das Browser-Plugin ist optional.';

const LINE_END = /\r\n|[\n\v\f\r\u0085\u2028\u2029]/;
/** Strangers get this mail from us. With a mark at each line, nobody's words look like ours. */
const marked = (words: string): string =>
  words
    .split(LINE_END)
    .map((line) => `> ${line}`.trimEnd())
    .join('\n');

/** Everything that its reader needs at first. The mail's small print comes after it. */
export const invitationText = (
  from: string,
  message: string,
): string => `${from} ist Mitglied bei Tivora und schreibt dir:

${marked(message || OUR_WORDS)}

Das sind die Worte von ${from}, nicht von Tivora.

Dein Einstieg: ${JOIN_PAGE}
${WAY_IN}`;
