// The extension's language: the user's choice for this browser profile, else the browser's.
import { PRODUCT_HOST } from '../shared/build-settings.ts';
import { bound } from '../shared/texts/bound.ts';
import { LANGUAGES, type Language, resolveLanguage } from '../shared/texts/language.ts';
import type { BrowserApi } from './browser-api.ts';
import texts from './texts.json' with { type: 'json' };

export type Choice = Language | 'auto';
export const TEXT_KEYS = Object.keys(texts);

export interface I18n {
  /** Comes once the stored choice is known. */
  readonly ready: Promise<Language>;
  t(key: string, ...values: readonly unknown[]): string;
  locale(): Language;
  choice(): Choice;
  setLocale(choice: string): Promise<Language>;
  onChange(listener: (language: Language) => void): () => void;
}

const CATALOGUE: Readonly<Record<string, Readonly<Record<Language, string>>>> = texts;
/** A text in which the arguments still stand as `$ARG1$`, the way the browsers' own message files have them. */
export function textIn(language: Language, key: string): string | undefined {
  const text = CATALOGUE[key]?.[language];
  return text && bound(text.replaceAll('$HOST$', PRODUCT_HOST), language);
}
const languageIn = (value: unknown) => LANGUAGES.find((known) => known === value);

export function createI18n(api?: BrowserApi): I18n {
  const listeners = new Set<(language: Language) => void>();
  let choice: Choice = 'auto';
  let language: Language = 'en';

  const browserLanguage = () => resolveLanguage(api?.i18n.getUILanguage() ?? navigator.language);

  function choose(value: unknown): Language {
    choice = languageIn(value) ?? 'auto';
    const before = language;
    language = choice === 'auto' ? browserLanguage() : choice;
    if (language !== before) listeners.forEach(tell);
    return language;
  }

  /** Tells one listener. If that fails, the others don't stay in the old language. */
  function tell(listener: (language: Language) => void): void {
    try {
      listener(language);
    } catch (error) {
      // The browser shows the error among those of the extension.
      queueMicrotask(() => {
        throw error;
      });
    }
  }

  api?.storage.onChanged.addListener((changes, area) => {
    if (area === 'local' && changes.uiLanguage) choose(changes.uiLanguage.newValue);
  });
  const stored = api ? api.storage.local.get(['uiLanguage']) : Promise.resolve<Record<string, unknown>>({});

  return {
    ready: stored.then(
      ({ uiLanguage }) => choose(uiLanguage),
      () => choose('auto'),
    ),
    t(key, ...values) {
      const text = textIn(language, key);
      if (text !== undefined) return text.replace(/\$ARG([1-9])\$/g, (_, place) => String(values[place - 1] ?? ''));
      return api?.i18n.getMessage(key, values.map(String)) || `[${key}]`;
    },
    locale: () => language,
    choice: () => choice,
    async setLocale(value) {
      if (value !== 'auto' && !languageIn(value)) throw new Error('Unsupported locale');
      await api?.storage.local.set({ uiLanguage: value });
      return choose(value);
    },
    onChange(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}
