// Another language means another document. First everything written is made safe, then the choice is stored,
// then all windows load anew; what fails leaves the page as it was.

import { reachableFrames } from '../../../page/kit/reachable-frames.ts';
import { TivoraAppI18n, t } from '../../../page/texts.ts';
import { request } from '../ground/bridge.ts';
import type { Flushed } from '../ground/draft-cache.ts';
import { appState } from '../ground/state.ts';

type Prepared = Window & { readonly TivoraPrepareRestart?: () => Promise<Flushed> };

/** Returns what went wrong, or nothing while the page goes. */
export async function switchLanguage(language: string): Promise<string | undefined> {
  const isWeb = appState()?.capabilities.platform === 'web';
  const pages = [window, ...reachableFrames()].filter((page) => (page as Prepared).TivoraPrepareRestart);
  let stored = false;
  try {
    if (!isWeb && !(await request('may-reload')).ok) throw new Error('Somebody stays in a website');
    const saved = await Promise.all(pages.map((page) => (page as Prepared).TivoraPrepareRestart?.()));
    if (saved.some((result) => !result?.ok)) throw new Error('Unsaved drafts');
    await TivoraAppI18n.setLocale(language, { applyToDocument: false });
    stored = true;
    if (isWeb) location.reload();
    else if (!(await request('reload-language')).ok) throw new Error('No reload');
    return undefined;
  } catch {
    for (const page of pages) page.document.documentElement.inert = false;
    return stored
      ? t('Die Sprache ist gespeichert. Starte Tivora neu, um sie anzuwenden.')
      : t('Die Sprache konnte nicht gewechselt werden. Bitte versuche es erneut.');
  }
}
