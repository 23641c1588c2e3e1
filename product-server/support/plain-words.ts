// A text's words, without what languages put around them.
import { small } from '../../app/shared/search-words.ts';
import { inEachLanguage, LANGUAGES, type Language } from '../../app/shared/texts/language.ts';

/** Beginnings of words that ask for the same: each of them counts as the first in its line. */
const SAME: Readonly<Record<Language, readonly string[]>> = {
  de: [
    'losch entfern',
    'fehler bug problem storung',
    'rundgang tour',
    'hang einfrier eingefror absturz absturzt sturzt',
    'erstell anleg angeleg grunde',
    'erweiterung plugin addon extension',
    'bild foto',
    'verstecke versteckt ausblend ausgeblend unsichtbar verberg',
    'klang ton tone sound',
    'hinweis benachrichtig',
    'dunkel dark nacht',
    'update aktualisier version',
    'abmeld auslog abgemeld logge',
    'schick send aufnehm aufnahm',
    'kostenlos kostet kosten gratis',
  ],
  en: [
    'delet remov eras',
    'bug error problem',
    'hang freez froze crash stuck',
    'creat start',
    'extension plugin addon plug',
    'picture photo image',
    'hid invisib',
    'sound tone noise',
    'notification alert',
    'dark night',
    'updat upgrad version',
    'send sent record',
    'register signup',
    'favo bookmark',
    'free cost price',
  ],
  es: [
    'elimin borr quit',
    'cuelga congela colgad',
    'app aplicacion',
    'recorrido visita tour',
    'agrand grande',
    'envi mand grab',
    'extension complemento plugin',
    'imagen foto',
    'ocult escond invisib',
    'sonido tono',
    'notifica aviso',
    'oscur noche',
    'actualiza version',
    'aparec sale',
    'gratis cuesta precio',
  ],
  fr: [
    'supprim effac enlev',
    'bug erreur probleme',
    'fige plante',
    'visite tour',
    'envo enregistr',
    'extension module plugin',
    'photo image',
    'masqu cach invisib',
    'son sonnerie bruit',
    'notification alerte',
    'sombre nuit',
    'jour version',
    'appara affich',
    'gratuit coute prix',
  ],
};
const FIRSTS = inEachLanguage((language) =>
  SAME[language].flatMap((line) => line.split(' ').map((start) => [start, line.slice(0, line.indexOf(' '))] as const)),
);

/** Words that questions are made of, whatever they are about. */
const SMALL_TALK: Readonly<Record<Language, string>> = {
  de: `aber alle alles als also am an andere anderen auch auf aus bei beim bin bist bitte brauche brauchen da dabei damit dann das
    dass dein deine dem den denn der des dich die dies diese diesem diesen dieser dieses dir doch dort du durch ein eine
    einem einen einer eines einfach er es etwas euch fur gar geht genau gerade gern gibt haben habe hab hallo hat hier hilfe
    ich ihr ihre im immer in ist ja jemand jetzt kann kannst kein keine keinen konnen konnte leute man mein meine meinem meinen
    meiner mich mir mit mochte muss nach nicht nichts noch nun nur ob oder ohne sagen sehr sein seine sich sie sind so soll
    tivora uber um und uns unter viel vom von vor wann war warum was weil welche welchen welcher welches wenn wer werden wie
    wieder will wir wird wo woher wohin worin wozu wurde zu zum zur mache machen macht tun`,
  en: `about all also am an and any anybody anyone are as at be been but by can cannot could did do does doing don else ever
    find for from get gets getting give go going had has have having hello help here hi how if in into is isn it its just let
    like ll make makes may me my need no not now of on one or other our out people please think really say should so some somebody
    someone something tell than that the their them then there these they thing things this those to tivora too up us use
    want was way we well were what when where which who why will with would you your`,
  es: `al algo alguien algun alguna ante aqui asi aunque ayuda cada como con cual cuales cualquier cuando de debo del desde
    donde dos el ella ellos en entre era eres es esa ese eso esta estan estar estas este esto estos estoy fue gente opinan ha haber hace
    hacer hago han hasta hay he hola ir la las le les lo los mas me mi mis muy nada ni no nos nosotros o os otra otras otro
    otros para pero poder podria por porque puede puedo que quien quiero quiere se sea ser si sin sobre solo son soy su sus
    tambien tan te tengo ti tiene tivora todo todos tu tus un una uno unos usar ver voy y ya yo favor`,
  fr: `ai aide ainsi alors au aucun aussi autre autres aux avec avoir bien bonjour ca car ce cela ces cet cette ceux chaque
    chez comment comme dans de deja des dire dois dont du elle elles en encore est et etait etre eu faire fais fait faut gens ici il
    ils je jai la le les leur leurs lui ma mais me meme mes moi mon ne ni nos notre nous on ont ou par pas peut peux plait plus
    pour pourquoi pouvoir puis qu quand que quel quelle quelles quels quelqu quelque qui quoi sa sans se sera ses si sien son
    sont suis sur ta te tes tivora toi ton tous tout toute toutes tres tu un une utiliser va vais vers veut veux voir vos votre
    vous y`,
};
const SMALL = inEachLanguage((language) => new Set(SMALL_TALK[language].split(/\s+/)));

/** Gives a text's words in small letters and without accents. */
const wordsIn = (text: string): readonly string[] =>
  text
    .toLowerCase()
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .replaceAll('ß', 'ss')
    .replace(/\bsign(?:ing)? up\b/g, 'signup')
    .split(/[^\p{L}\p{N}]+/u);

/** Gives the language whose small words the text has most of; German where it has none. */
export function languageOf(text: string): Language {
  const words = wordsIn(text);
  const held = (language: Language) => words.filter((word) => SMALL[language].has(word)).length;
  return LANGUAGES.reduce((best, language) => (held(language) > held(best) ? language : best));
}

/** The words that tell what a text is about. Different words that ask for the same become the same. */
export const plainWords = (text: string, language: Language): readonly string[] =>
  wordsIn(text)
    .filter((word) => word.length > 1 && !SMALL[language].has(word))
    .map((word) => FIRSTS[language].find(([start]) => word.startsWith(start))?.[1] ?? word);

/** Words with which one asks what others think: they stand in no post. */
const ASKING: Readonly<Record<Language, RegExp>> = {
  de: /^(?:schreib|schrieb|geschrieb|sag|mein|denk|dacht|halt|find|beitra|erfahrung)/,
  en: /^(?:writ|wrote|say|said|think|thought|opinion|post|experience)/,
  es: /^(?:opin|dic|escrib|piens|publica|experiencia)/,
  fr: /^(?:dis|pens|ecri|parl|publica|avis|experience)/,
};

/**
 * Gives the words that posts about the question hold, as they are written there; without their endings, which differ.
 */
export function mainWords(question: string, language: Language): readonly string[] {
  const words = small(question).match(/[\p{L}\p{N}]{3,}/gu) ?? [];
  const telling = words.filter((word) => plainWords(word, language).some((plain) => !ASKING[language].test(plain)));
  return [...new Set(telling.map((word) => (word.length > 6 ? word.slice(0, -2) : word)))];
}
