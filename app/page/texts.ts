// The texts of a page: `t` for the modules, `TivoraAppI18n` for scripts outside this app.

import { catalogue } from '../shared/texts/catalog.ts';
import { LANGUAGE_PREFERENCE, LANGUAGES, type Language, languageOf, translate } from '../shared/texts/language.ts';
import type { Text, Values } from '../shared/texts/sources.ts';
import { UserError } from '../shared/user-error.ts';

export interface PreferenceStore {
  getItem(key: string): string | null;
  setItem(key: string, value: string): Promise<{ readonly ok: boolean }>;
}

const MARKED = {
  'data-i18n-title': 'title',
  'data-i18n-aria-label': 'aria-label',
  'data-i18n-placeholder': 'placeholder',
} as const;

let preferences: PreferenceStore | undefined;
/** Before the preferences are there, the main process tells the system's language in the address. */
let language: Language = languageOf(new URLSearchParams(globalThis.location?.search).get('lang')) ?? 'de';

/** The text in the page's language. One without translations does not compile. */
export function t<T extends Text>(source: T, ...[values]: Values<T>): string {
  return translate(source, language, catalogue, values);
}

/** For texts that come with data, such as a reply's error: unknown ones, and what is no text, stay as they are. */
export function tAny(source: string, values?: Readonly<Record<string, unknown>>): string {
  return typeof source === 'string' ? translate(source, language, catalogue, values) : source;
}

export const locale = (): Language => language;

export const TivoraAppI18n = Object.freeze({
  t: tAny,
  locale,
  preferenceKey: LANGUAGE_PREFERENCE,

  start(store: PreferenceStore): void {
    preferences = store;
    language = languageOf(store.getItem(LANGUAGE_PREFERENCE)) ?? language;
    document.documentElement.lang = language;
  },

  /** Translates everything that the markup marks; the German text is the key. */
  apply(): void {
    for (const element of document.querySelectorAll<HTMLElement>('[data-i18n]')) {
      element.dataset.german ??= element.textContent;
      element.textContent = tAny(element.dataset.german);
    }
    for (const [mark, attribute] of Object.entries(MARKED)) {
      for (const element of document.querySelectorAll(`[${mark}]`)) {
        element.setAttribute(attribute, tAny(element.getAttribute(mark) ?? ''));
      }
    }
  },

  /** Stores the choice; the page shows it when it loads anew. */
  async setLocale(choice: string, options: { applyToDocument?: boolean } = {}): Promise<void> {
    const chosen = LANGUAGES.find((known) => known === choice);
    if (!chosen) throw UserError.of(t('Diese App-Sprache wird nicht unterstützt.'));
    if (!preferences) throw UserError.of(t('Die App-Einstellungen sind gerade nicht verfügbar.'));
    const saved = await preferences.setItem(LANGUAGE_PREFERENCE, chosen).catch(() => ({ ok: false }));
    if (!saved.ok) throw UserError.of(t('Die App-Sprache konnte nicht gespeichert werden.'));
    if (options.applyToDocument === false) return;
    language = chosen;
    document.documentElement.lang = chosen;
    TivoraAppI18n.apply();
  },
});
