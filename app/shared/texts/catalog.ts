// The interface message catalogue: made from the message files as it loads, never edited by hand.
// What is edited: the German texts in code and markup, and their translations in `messages-….json`.
import { sources } from './sources.ts';

export interface Translations {
  readonly en: string;
  readonly es: string;
  readonly fr: string;
}
export type Catalogue = Readonly<Record<string, Translations>>;

const entries = Object.values(sources).flatMap((file) => Object.entries<Translations>(file));
entries.sort(([a], [b]) => (a < b ? -1 : 1));

/** German text → its other forms, in the order of the texts. */
export const TivoraAppMessages: Catalogue = Object.freeze(Object.fromEntries(entries));
