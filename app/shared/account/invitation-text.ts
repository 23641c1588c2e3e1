// What an invitation says, in its sender's language: the mail and its preview show the same.
import { PRODUCT_HOST } from '../build-settings.ts';
import { bound } from '../texts/bound.ts';
import { fill, type Language } from '../texts/language.ts';

export const JOIN_PAGE = `https://${PRODUCT_HOST}/mitmachen.html`;

/** What members send their friends who write no words of their own. */
const OUR_WORDS: Readonly<Record<Language, string>> = {
  de: 'Das Web ist spannender, wenn wir es gemeinsam entdecken. Komm zu Tivora: Triff Menschen auf derselben Webseite, tausche dich im Chat aus und hinterlasse deine Meinung im Second Layer. Lass uns die nächste Unterhaltung starten!',
  en: 'The web is more exciting when we explore it together. Join me on Tivora: meet people on the same page, chat with them and leave your opinion in the Second Layer. Let’s start the next conversation!',
  es: 'La web es más emocionante cuando la descubrimos en compañía. Ven a Tivora: conoce a gente que está en la misma página, charla con ella y deja tu opinión en el Second Layer. ¡Empecemos la próxima conversación!',
  fr: 'Le web est plus passionnant quand on le découvre ensemble. Rejoins-moi sur Tivora : rencontre des gens qui sont sur la même page, discute avec eux et laisse ton avis dans le Second Layer. Lançons la prochaine conversation !',
};
export const ourWords = (language: Language): string => bound(OUR_WORDS[language], language);

/** The mail's letter, with all that its reader needs at first. The small print comes after it. */
const LETTER: Readonly<Record<Language, string>> = {
  de: `{from} ist Mitglied bei Tivora und schreibt dir:

{message}

Das sind die Worte von {from}, nicht von Tivora.

Dein Einstieg: {page}
Kostenlos und ohne Registrierung, mit der Tivora-App für Windows. Öffentliche Webseiten-Chats und Second Layer an einem Ort. Für persönliche und Gruppenunterhaltungen brauchst du ein kostenloses Konto. Das Browser-Plugin ist optional.`,
  en: `{from} is a member of Tivora and has written to you:

{message}

These are {from}’s words, not Tivora’s.

Start here: {page}
Free and without signing up, with the Tivora app for Windows. Public website chats and Second Layers in one place. You need a free account for private and group conversations. The browser extension is optional.`,
  es: `{from} forma parte de Tivora y te escribe:

{message}

Estas palabras son de {from}, no de Tivora.

Empieza aquí: {page}
Gratis y sin registrarte, con la app de Tivora para Windows. Chats públicos de sitios web y Second Layers en un mismo lugar. Para las conversaciones personales y de grupo necesitas una cuenta gratuita. La extensión del navegador es opcional.`,
  fr: `{from} est membre de Tivora et t’écrit :

{message}

Ces mots sont de {from}, pas de Tivora.

Pour commencer : {page}
Gratuit et sans inscription, avec l’app Tivora pour Windows. Les chats publics des sites et les Second Layers au même endroit. Pour les conversations privées et de groupe, il te faut un compte gratuit. L’extension du navigateur est facultative.`,
};

const LINE_END = /\r\n|[\n\v\f\r\u0085\u2028\u2029]/;
/** Strangers get this mail from us. With a mark at each line, nobody's words look like ours. */
const marked = (words: string): string =>
  words
    .split(LINE_END)
    .map((line) => `> ${line}`.trimEnd())
    .join('\n');

export const invitationText = (from: string, message: string, language: Language): string =>
  fill(bound(LETTER[language], language), { from, message: marked(message || ourWords(language)), page: JOIN_PAGE });
