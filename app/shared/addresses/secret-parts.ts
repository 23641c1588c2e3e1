// Parts of an address that open something to anyone who has them, and that no list of names or patterns knows.

/**
 * Names that end like a secret's, such as "reset_token", "PHPSESSID" or "userPwd". The token of a browser check or of a
 * next page opens nothing.
 */
const SECRET_NAME =
  /(?:(?<!^jsc|page|pagination|continuation|resumption|cursor|next)token|secret|passw(?:or[dt]|d)|pwd|kennwort|passcode|passphrase|signature|credentials?|^otp|sess(?:ion)?id|(?:api|access|auth|private)key)$/;

/** Parcels and journeys show themselves to whoever knows their number. */
const NUMBER_NAME = /^(?:piececode|tracknum|trackingnumber|sendungsnummer|buchungs(?:code|nummer)|pnr)$/;

/** A parameter's name in lower case, without anything between its words. */
export const namesSecret = (name: string): boolean => SECRET_NAME.test(name) || NUMBER_NAME.test(name);

/** Where letters and digits, or small letters and capitals, follow each other as in no word. */
const BORDER = /(?<=[a-z])(?=[A-Z\d])|(?<=[A-Z])(?=\d)|(?<=\d)(?=[A-Za-z])/g;
export const borders = (text: string) => text.match(BORDER)?.length ?? 0;
const SHORTEST = 12;

/** "iPhone15ProMax" consists of words and one number, so it is no key. */
const isNumberedName = (text: string) => /^[a-z]*(?:[A-Z][a-z]{2,})*\d+[a-z]*(?:[A-Z][a-z]{2,})*$/.test(text);
/** "Spiel_2B4vs3A1" says what it is about: only the rest may be a key. */
const withoutWords = (text: string) => text.replace(/(?<![^_-])[A-Z][a-z]{3,}(?:[_-]|$)/g, '');

/** The steps to which a mail leads its one reader. */
const STEP =
  '(?:activat(?:e|ion)|confirm(?:ation)?|invit(?:e|ation)s?|unsubscribe|reset|magic-?link|opt-?in|aktivier(?:en|ung)|bestaetig(?:en|ung)|einladung(?:en)?|abmeld(?:en|ung))';
const PERSONAL_STEP = new RegExp(`/${STEP}/(.+)`, 'i');
/** The path ends with the step, and the key stands in the query. */
const LAST_STEP = new RegExp(`/(?:[a-z]+-)?${STEP}(?:-[a-z]+)?(?:\\.[a-z]+)?/?$`, 'i');
/** The same steps within a longer name, such as "confirm-email" or "setPassword". */
const STEP_WORD =
  'accept(?![a-z])|activat|confirm|invit|unsubscri|(?<!p)reset|recover|verif|regist(?:er|rat|rier)|sign-?up|magic-?link|opt-?in|passw|kennwort|aktivier|best(?:ae|ä)tig|einladung|abmeld';
const NAMED_STEP = new RegExp(STEP_WORD, 'i');

/** Some sites have their pages behind the "#": what stands there opens nothing, unless something is handed over. */
const ROUTE = /^#!?\//;
const HANDS_OVER = new RegExp(
  `(?:/(?:send|share[ds]?|sharing|files?|folders?|downloads?|uploads?|transfers?|drop|receive|secrets?|notes?|paste|pads?|whiteboards?|docs?|documents?|edit|view|join|rooms?|meet(?:ing)?s?|calls?|conferences?|keys?|unlock|links?|[dfks]|teilen|freigaben?|dateien?|dokumente?|konferenz(?:en)?)|(?:${STEP_WORD})[^/]*)(?:/|$)`,
  'i',
);

/**
 * Shared notes and files have their key behind the "#", where no server ever sees it. Names of chapters, lines and
 * functions stand there as well, so a key is only what is mixed all through.
 */
export const holdsKey = (fragment: string): boolean =>
  (!ROUTE.test(fragment) || HANDS_OVER.test(fragment)) &&
  fragment
    .split(/[^\w-]+/)
    .some(
      (piece) =>
        withoutWords(piece).length >= SHORTEST &&
        !isNumberedName(piece) &&
        /\d/.test(piece) &&
        /[a-z]/.test(piece) &&
        /[A-Z]/.test(piece) &&
        borders(piece) * 4 >= piece.length,
    );

/** Where a browser takes no cookies, some shops keep its session in the path. */
const SESSION = /;[a-z]*sess(?:ion)?id=/i;

/** Files that somebody shares from a cloud of their own. */
const SHARED = /\/s\/([a-z\d]{15})(?:\/|$)/i;

const isKey = (part: string) =>
  part.length >= SHORTEST && /\d/.test(part) && borders(part) >= 3 && !isNumberedName(part);

const LONGEST_ID = 8;
/** Other pages have such names, too. Behind a real step the key comes at once, or after its reader's short id. */
function followsNamedStep(place: number, parts: readonly string[]): boolean {
  const { [place - 1]: before = '', [place - 2]: earlier = '' } = parts;
  return NAMED_STEP.test(before) || (before.length <= LONGEST_ID && NAMED_STEP.test(earlier));
}

/** A path for one reader is "/invite/8fK2mQ…", and not "/invite/how-it-works-in-2026". */
export const isForOne = (path: string, query: readonly (readonly [key: string, value: string])[]): boolean =>
  SESSION.test(path) ||
  borders(SHARED.exec(path)?.[1] ?? '') >= 3 ||
  (LAST_STEP.test(path) && query.some(([, value]) => isKey(value))) ||
  PERSONAL_STEP.exec(path)?.[1]?.split('/').some(isKey) === true ||
  path.split('/').some((part, place, parts) => isKey(part) && followsNamedStep(place, parts));
