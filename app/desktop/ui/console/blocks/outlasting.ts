// What is half-written outlasts its window where a sign-in ends, or somebody closes it. The app around the page asks for it
// first, keeps it sealed for whoever wrote it, and gives it to their next window. Never codes, keys or passwords.
//   outlast('message', { written: () => …, bring: (words) => … })       any JSON

/** Whether a field's name speaks of a secret, in German or English. */
export const isSecret = (name: string): boolean =>
  /passwor[dt]|kennwort|token|secret|geheim|schlüssel|key|code|credential/i.test(name);

export interface Outlasting<Words> {
  /** The words to keep; undefined where nobody has written anything. */
  written(): Words | undefined;
  /** Takes kept words back, but never over what stands there already: that is newer. */
  bring(words: Words): void;
}

type WordsByPart = Readonly<Record<string, unknown>>;

const parts = new Map<string, Outlasting<unknown>>();
/** Words for parts of the page that haven't loaded yet: some do when somebody opens them. */
const wordsForLaterParts = new Map<string, unknown[]>();

export function outlast<Words>(name: string, part: Outlasting<Words>): void {
  parts.set(name, part as Outlasting<unknown>);
  for (const words of wordsForLaterParts.get(name) ?? []) part.bring(words as Words);
  wordsForLaterParts.delete(name);
}

export function bringWords(windows: readonly WordsByPart[]): void {
  for (const words of windows) {
    for (const [name, given] of Object.entries(words)) {
      const part = parts.get(name);
      if (part) part.bring(given);
      else wordsForLaterParts.set(name, [...(wordsForLaterParts.get(name) ?? []), given]);
    }
  }
}

/** Words from several windows: lists are joined, of all else the first window's hold. */
const joined = (given: readonly unknown[]) => (given.every(Array.isArray) ? given.flat() : given[0]);

const unsavedWords = (): WordsByPart =>
  Object.fromEntries(
    [
      ...Array.from(wordsForLaterParts, ([name, words]) => [name, joined(words)] as const),
      ...Array.from(parts, ([name, part]) => [name, part.written()] as const),
    ].filter(([, words]) => words !== undefined),
  );

let writer: string | undefined;
/** Says which user is signed in on this page. */
export function worksHere(name: string): void {
  writer = name;
}

interface AppQuestion {
  readonly given?: WordsByPart[];
  /** The account whose words are asked for; all words where it is missing. */
  readonly of?: string;
  written?: WordsByPart;
  /** The page's answer: who wrote the words. */
  writer?: string | undefined;
}

/** Answers the app's event. The protected window hears it, too, though its page has no other way to the app. */
export function answerTheApp(): void {
  window.addEventListener('tivora-admin-words', ({ detail }: CustomEventInit<AppQuestion>) => {
    if (detail?.given) bringWords(detail.given);
    else if (detail && [undefined, writer].includes(detail.of)) {
      Object.assign(detail, { written: unsavedWords(), writer } satisfies AppQuestion);
    }
  });
}
