// The interface message catalogue: made from the message files, never edited by hand.
// What is edited: the German texts in code and markup, and their translations in `messages-….json`.
import { bound } from './bound.ts';
import { sources } from './sources.ts';

export interface Translations {
  readonly en: string;
  readonly es: string;
  readonly fr: string;
}
export type Catalogue = Readonly<Record<string, Translations>>;

function readCatalogue(): Catalogue {
  const entries = Object.values(sources)
    .flatMap((file) => Object.entries<Translations>(file))
    .map(([german, forms]) => [german, { ...forms, fr: bound(forms.fr, 'fr') }] as const);
  entries.sort(([a], [b]) => (a < b ? -1 : 1));
  return Object.freeze(Object.fromEntries(entries));
}

let table: Catalogue | undefined;

/**
 * German text → its other forms, in the order of the texts. Made when somebody first asks: German readers never do.
 * Pages that are built carry it as one text (`page-texts.ts`).
 */
export const catalogue = (): Catalogue => (table ??= readCatalogue());
