// The browser setup, as the installer or its own dialogue starts it, and the way to a newer extension.
import { join } from 'node:path';
import { writeFileSafely } from '../../../platform/files/safe-write.ts';
import type { BrowserSetup, SetupResults } from '../../shared/browsers/browser-setup.ts';
import { names } from '../../shared/browsers/stores.ts';
import type { Reply } from '../../shared/requests.ts';
import { pageAddress } from '../../shared/site-pages.ts';
import type { Language } from '../../shared/texts/language.ts';
import type { Text } from '../../shared/texts/sources.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { selection, selectionText } from '../settings/browser-selection.ts';
import { type HandlersOf, nothing, textOr, unchecked } from '../windows/handlers.ts';
import type { Bridge } from './bridge.ts';
import { type Browsers, browserChoices, openBrowserStore } from './browser-setup.ts';
import type { BrowserSnapshot } from './browser-snapshot.ts';

/** Browsers as their extensions name them. */
const IDS: Readonly<Record<string, keyof typeof names>> = {
  Chrome: 'chrome',
  Brave: 'brave',
  Edge: 'edge',
  Firefox: 'firefox',
};

export interface SetupParts {
  readonly config: AppSettings;
  readonly dataDir: string;
  readonly version: string;
  /** The installer's choice waits to be carried out. */
  readonly pending: boolean;
  readonly system: Browsers;
  /** The app's language, which may not be the system's. */
  language(): Language;
  bridge(): Bridge | undefined;
  snapshot(key: string): BrowserSnapshot | undefined;
  save(): void;
  push(): void;
}

const refuse = (error: Text): Reply => ({ ok: false, error });

export function createSetupRequests(parts: SetupParts) {
  const { config, system } = parts;
  let { pending } = parts;

  async function start(wanted: unknown): Promise<SetupResults> {
    const selected = selection(wanted);
    config.browserSetupSelected = selected;
    pending = false;
    config.browserSetupRequest ||= `${parts.version.replace(/[^\d.-]/g, '')}-${Date.now()}`;
    // A later start finds its own request in there, and doesn't take it for a new one.
    const own = selectionText({ request: config.browserSetupRequest, selected });
    try {
      writeFileSafely(join(parts.dataDir, 'browser-selection.ini'), own);
    } catch {
      // The settings know the request as well.
    }
    parts.save();
    const results: SetupResults['results'][number][] = [];
    for (const id of selected) results.push({ id, name: names[id], ...(await openBrowserStore(id, system)) });
    parts.push();
    return { selected, results };
  }

  async function update(key: string): Promise<Reply> {
    const browser = parts.snapshot(key);
    if (!browser) return refuse('Dieser Browser ist nicht mehr verbunden.');
    if (browser.updateControl) {
      const opened = (await parts.bridge()?.updatePlugin(key)) === true;
      return opened ? { ok: true } : refuse('Der Browser hat noch nicht geantwortet. Bitte erneut versuchen.');
    }
    // An old extension: the page from which people get the new one opens in its own browser.
    const id = IDS[browser.name];
    const program = id && system.browserExecutable(id);
    const byHand = refuse('Bitte das Tivora-Plugin in {name} öffnen und dort auf Update installieren klicken.');
    if (!program) return byHand;
    return system.startBrowser(program, `${pageAddress('downloads', parts.language())}#browser-plugin`).then(
      () => ({ ok: true, legacy: true }),
      () => byHand,
    );
  }

  const requests: HandlersOf<'browser-setup' | 'start-browser-setup' | 'update-extension'> = {
    'browser-setup': {
      check: nothing,
      run: (): BrowserSetup => ({ selected: config.browserSetupSelected, choices: browserChoices(system), pending }),
    },
    'start-browser-setup': unchecked(start),
    'update-extension': { check: textOr({ ok: false }), run: update },
  };
  return { requests, pending: () => pending };
}
