// The language of a page in somebody's own browser: the one they chose there, else the browser's.

import { readLocal, storeLocal } from '../page/kit/local-storage.ts';
import { type PreferenceStore, TivoraAppI18n } from '../page/texts.ts';
import { LANGUAGE_PREFERENCE, resolveLanguage } from '../shared/texts/language.ts';

/** Where the browser keeps nothing, the address tells the choice. */
const IN_ADDRESS = 'lang';

const store: PreferenceStore = {
  getItem: (key) =>
    resolveLanguage(readLocal(key) ?? new URLSearchParams(location.search).get(IN_ADDRESS), navigator.language),
  async setItem(key, value) {
    storeLocal(key, value);
    return { ok: true };
  },
};

/** Has to run before the first text. */
export const startLanguage = (): void => TivoraAppI18n.start(store);

export async function chooseLanguage(language: string): Promise<void> {
  await store.setItem(LANGUAGE_PREFERENCE, language);
  if (readLocal(LANGUAGE_PREFERENCE) === language) return location.reload();
  const address = new URL(location.href);
  address.searchParams.set(IN_ADDRESS, language);
  location.replace(address);
}
