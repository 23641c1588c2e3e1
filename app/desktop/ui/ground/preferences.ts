// How this profile likes its window. Kept by the main process; here is a copy that answers at once,
// so that the first layout is already the right one.
import type { AppState } from '../../../shared/app-state.ts';
import { LANGUAGE_PREFERENCE } from '../../../shared/texts/language.ts';
import { request } from './bridge.ts';

type Saved = { readonly ok: boolean };

export interface Preferences {
  getItem(key: string): string | null;
  setItem(key: string, value: unknown): Promise<Saved>;
  removeItem(key: string): Promise<Saved>;
}

/** Earlier versions kept these in the page's own storage. */
const MOVED = ['tivora-frame-v1', 'chat-split'];

export async function openPreferences(
  { profileKey: profile, rendererPrefs, migratePreferences }: AppState,
  oldStorage: Pick<Storage, 'getItem'> = localStorage,
  send: (write: { profile: string; key: string; value: string }) => Promise<Saved> = (write) =>
    request('set-preference', write),
): Promise<Preferences> {
  const values = new Map(Object.entries(rendererPrefs ?? {}));
  const save = (key: string, value: string) => send({ profile, key, value });

  async function moveOldValues(): Promise<void> {
    for (const key of MOVED) {
      try {
        const value = oldStorage.getItem(key);
        if (!value || values.get(key)) continue;
        values.set(key, value);
        await save(key, value);
      } catch {
        // A value that can't be stored keeps none of the others from moving.
      }
    }
    await save('migration-complete', '').catch(() => {});
  }
  if (migratePreferences) await moveOldValues();

  const preferences: Preferences = {
    getItem: (key) => values.get(key) ?? null,
    async setItem(key, value) {
      const text = String(value);
      if (key !== LANGUAGE_PREFERENCE) {
        values.set(key, text);
        return save(key, text);
      }
      // A page must never claim a language that the next start won't have.
      const saved = await save(key, text).catch(() => ({ ok: false }));
      if (!saved.ok) return { ok: false };
      values.set(key, text);
      return saved;
    },
    removeItem: (key) => preferences.setItem(key, ''),
  };
  return preferences;
}
