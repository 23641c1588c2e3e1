// How a text is looked up and filled: one rule for the main process and the pages.
import type { Catalogue } from './catalog.ts';

export const LANGUAGES = ['de', 'en', 'es', 'fr'] as const;
export type Language = (typeof LANGUAGES)[number];
/** Each language as its speakers call it. */
export const LANGUAGE_NAMES: Readonly<Record<Language, string>> = {
  de: 'Deutsch',
  en: 'English',
  es: 'Español',
  fr: 'Français',
};

/** Makes something once for each language. */
export const inEachLanguage = <Value>(make: (language: Language) => Value): Readonly<Record<Language, Value>> => ({
  de: make('de'),
  en: make('en'),
  es: make('es'),
  fr: make('fr'),
});

/** The settings profile keeps the chosen language under this name. */
export const LANGUAGE_PREFERENCE = 'tivora-app-language-v1';

/** "de-AT" and "FR_ca" name languages of ours, "it" and nonsense do not. */
export function languageOf(code: unknown): Language | undefined {
  const [first] = String(code ?? '')
    .trim()
    .toLowerCase()
    .split(/[-_]/, 1);
  return LANGUAGES.find((language) => language === first);
}

export function resolveLanguage(preference: unknown, fallback?: unknown): Language {
  return languageOf(preference) ?? languageOf(fallback) ?? 'en';
}

/** Fills `{name}` fields in one pass: a value that itself holds a field stays as it is. */
export function fill(text: string, values?: Readonly<Record<string, unknown>>): string {
  if (!values) return text;
  return text.replace(/\{([a-z]\w*)\}/gi, (field, name: string) =>
    Object.hasOwn(values, name) ? String(values[name]) : field,
  );
}

/** The text in the wanted language, its fields filled. Texts without an entry stay German. */
export function translate(
  source: string,
  language: Language,
  catalogue: () => Catalogue,
  values?: Readonly<Record<string, unknown>>,
): string {
  const entry = language !== 'de' && Object.hasOwn(catalogue(), source) ? catalogue()[source] : undefined;
  return fill((language !== 'de' && entry?.[language]) || source, values);
}
