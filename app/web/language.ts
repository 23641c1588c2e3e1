// The language of a page in somebody's own browser: the one they chose there, else the browser's.

import { type PreferenceStore, TivoraAppI18n } from '../page/texts.ts';
import { LANGUAGE_PREFERENCE, resolveLanguage } from '../shared/texts/language.ts';

const store: PreferenceStore = {
  getItem: (key) => resolveLanguage(localStorage.getItem(key), navigator.language),
  async setItem(key, value) {
    localStorage.setItem(key, value);
    return { ok: true };
  },
};

/** Before the first text. */
export const startLanguage = (): void => TivoraAppI18n.start(store);

export async function chooseLanguage(language: string): Promise<void> {
  await store.setItem(LANGUAGE_PREFERENCE, language);
  location.reload();
}
