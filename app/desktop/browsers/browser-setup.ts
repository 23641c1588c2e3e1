// Brings people to the page of their browser's store where the extension is. They install it themselves, there.
import type { System } from '../../../platform/system/system.ts';
import type { BrowserChoice, StoreOpened } from '../../shared/browsers/browser-setup.ts';
import {
  type BrowserId,
  type Catalog,
  channelOf,
  isKnown,
  names,
  shipped,
  storeUrl,
} from '../../shared/browsers/stores.ts';
import type { Text } from '../../shared/texts/sources.ts';

export type Browsers = Pick<System, 'browserExecutable' | 'startBrowser'>;

export const browserChoices = (browsers: Browsers, catalog: Catalog = shipped): BrowserChoice[] =>
  (Object.keys(names) as BrowserId[]).map((id) => {
    const page = storeUrl(id, catalog);
    const channel = channelOf(id, catalog);
    const version = page && catalog[`${channel}PublishedVersion`];
    const abilities = page && catalog[`${channel}PublishedCapabilities`];
    return {
      id,
      name: names[id],
      storeUrl: page ?? null,
      installed: browsers.browserExecutable(id) !== undefined,
      storeVersion: typeof version === 'string' && /^\d+\.\d+\.\d+$/.test(version) ? version : null,
      storeWebApp: Array.isArray(abilities) && abilities.includes('web-app'),
    };
  });

const refuse = (error: Text, page?: string): StoreOpened => ({
  ok: false,
  error,
  ...(page ? { storeUrl: page } : {}),
});

export async function openBrowserStore(
  id: string,
  browsers: Browsers,
  catalog: Catalog = shipped,
): Promise<StoreOpened> {
  if (!isKnown(id)) return refuse('Unbekannter Browser.');
  const page = storeUrl(id, catalog);
  if (!page) {
    return refuse(
      id === 'firefox'
        ? 'Firefox: Ein dauerhafter Mozilla-Store-Eintrag ist noch nicht verfügbar. Für die ausdrücklich ausgewählte temporäre Testinstallation entpacke das Paket und wähle in Firefox unter about:debugging die Datei firefox/manifest.json.'
        : 'Für diesen Browser ist noch kein veröffentlichter Store-Eintrag hinterlegt. Verwende die Anleitung für ausdrücklich ausgewählte Testinstallationen.',
    );
  }
  const program = browsers.browserExecutable(id);
  if (!program) return refuse('{name} wurde an den üblichen Installationsorten nicht gefunden.', page);
  try {
    await browsers.startBrowser(program, page);
  } catch {
    return refuse('Der Browser konnte nicht geöffnet werden.', page);
  }
  const message: Text = 'Store-Seite in {name} geöffnet. Installation bitte dort bestätigen.';
  return { ok: true, message };
}
