// What is half-written outlasts its window where a sign-in ends, or somebody closes it. The app around the page asks for it
// first, keeps it sealed for whoever wrote it, and gives it to their next window. Never codes, keys or passwords.
//   outlast('message', { written: () => …, bring: (words) => … })       any JSON

/** Whatever a field is called by. */
export const isSecret = (name: string): boolean =>
  /passwor[dt]|kennwort|token|secret|geheim|schlüssel|key|code|credential/i.test(name);

export interface Outlasting<Words> {
  /** Nothing where nobody has written anything. */
  written(): Words | undefined;
  /** What stands there already is newer. */
  bring(words: Words): void;
}

type WordsByPart = Readonly<Record<string, unknown>>;

const parts = new Map<string, Outlasting<unknown>>();
/** Some parts of the page load when somebody opens them. */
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

/** Of several windows, where they are lists. */
const joined = (given: readonly unknown[]) => (given.every(Array.isArray) ? given.flat() : given[0]);

const unsavedWords = (): WordsByPart =>
  Object.fromEntries(
    [
      ...Array.from(wordsForLaterParts, ([name, words]) => [name, joined(words)] as const),
      ...Array.from(parts, ([name, part]) => [name, part.written()] as const),
    ].filter(([, words]) => words !== undefined),
  );

let writer: string | undefined;
/** The user who is signed in on this page. */
export function worksHere(name: string): void {
  writer = name;
}

interface AppQuestion {
  readonly given?: WordsByPart[];
  /** Only what this account's owner has written. */
  readonly of?: string;
  written?: WordsByPart;
  /** Whose they are. */
  writer?: string | undefined;
}

/** The app asks by this event, also in the protected window, where the page has no way to it. */
export function answerTheApp(): void {
  window.addEventListener('tivora-admin-words', ({ detail }: CustomEventInit<AppQuestion>) => {
    if (detail?.given) bringWords(detail.given);
    else if (detail && [undefined, writer].includes(detail.of)) {
      Object.assign(detail, { written: unsavedWords(), writer } satisfies AppQuestion);
    }
  });
}
