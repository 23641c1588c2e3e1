// What the pages about Tivora are written in: all four languages of a sentence stand side by side.
//
// `[…]` names a button or a field of the app by its German text, `*…*` are words of the browser extension, as in the guide.
import type { SitePage } from '../../shared/site-pages.ts';
import type { Language } from '../../shared/texts/language.ts';

export type InAll<Words = string> = Readonly<Record<Language, Words>>;

export interface AboutRow extends InAll<readonly [what: string, text: string, stays?: string, seen?: string]> {
  /** A button, and where it leads. */
  readonly way?: {
    readonly text: InAll;
    readonly to: string | ((language: Language) => string);
    /** The button is what one came for. */
    readonly main?: true;
  };
  /** The browser that the row is about: its own visitors see the button come to the fore. */
  readonly browser?: string;
  /** What stands there instead once the server knows this: it fills the fields. */
  readonly known?: { readonly name: 'operator' | 'release' | 'support' | 'Stripe' | 'PayPal'; readonly row: AboutRow };
  /** The row isn't there at all until the server knows this. */
  readonly onlyKnown?: true;
}

export interface AboutPart {
  /** Links lead to this id: it stays. */
  readonly id: string;
  readonly title: InAll;
  readonly rows: readonly AboutRow[];
}

export interface AboutWords {
  readonly page: SitePage;
  readonly title: InAll;
  readonly lead: InAll;
  readonly parts: readonly AboutPart[];
}
