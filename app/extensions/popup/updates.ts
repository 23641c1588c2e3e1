// Which version this is, whether there is a newer one, and the way to it: through the store that installed the extension,
// or from the files that the app keeps.

import { wishForCursor } from '../../page/kit/cursor.ts';
import { wordsOf } from '../../page/kit/label.ts';
import { isNewer, pluginLabel } from '../../shared/browsers/plugin-versions.ts';
import { MAKER_HOST, PRODUCT_HOST } from '../../shared/build-settings.ts';
import { fieldsOf, recordIn } from '../../shared/is-record.ts';
import { pageFile } from '../../shared/site-pages.ts';
import { readLimited } from '../read-limited.ts';
import { element, type Popup, write } from './page.ts';

const LONGEST_WAIT = 8000;
const LONGEST_ANSWER = 8192;
/** For so many milliseconds, the same files aren't loaded again: what a reload didn't bring lies in another folder. */
const BETWEEN_RELOADS = 300_000;

const versionIn = (value: unknown): string | undefined =>
  typeof value === 'string' && /^\d+\.\d+\.\d+$/.test(value) ? value : undefined;

export function createUpdates({ api, build, i18n, ask }: Popup): void {
  const { t } = i18n;
  const { platform } = build;
  const { version, update_url: store } = api.runtime.getManifest();
  const host = platform === 'firefox' ? MAKER_HOST : PRODUCT_HOST;
  const status = element('version', HTMLElement);
  const button = element('update', HTMLButtonElement);
  let isOutdated = false;
  const say = (key: string) => write(status, t(key));

  async function published(): Promise<string | undefined> {
    try {
      const answer = await fetch(`https://${host}/versions.json`, {
        credentials: 'omit',
        cache: 'no-store',
        redirect: 'error',
        referrerPolicy: 'no-referrer',
        signal: AbortSignal.timeout(LONGEST_WAIT),
      });
      const text = answer.ok ? await readLimited(answer, 3 * LONGEST_ANSWER) : '';
      return text.length > LONGEST_ANSWER ? undefined : versionIn(fieldsOf(recordIn(text)?.[platform]).version);
    } catch {
      return undefined;
    }
  }

  async function check(): Promise<void> {
    const latest = await published();
    if (!latest) return say('versionUnavailable');
    isOutdated = isNewer(latest, version);
    const state = t(isOutdated ? 'newVersion' : 'upToDate');
    write(status, `${t('availableVersion', pluginLabel(platform, latest))} · ${state}`);
    write(button, wordsOf(t(isOutdated ? 'installUpdate' : 'checkUpdates')));
    button.className = isOutdated ? 'btn main' : 'link';
  }

  async function updateFromStore(): Promise<void> {
    if (!api.runtime.requestUpdateCheck) return say('storeManagedUpdates');
    const answer = await api.runtime.requestUpdateCheck();
    if (answer.status === 'throttled') return say('updateThrottled');
    if (answer.status !== 'update_available') return say('storeNoUpdate');
    say('activatingUpdate');
    api.runtime.reload();
  }

  async function update(): Promise<void> {
    if (store !== undefined) return updateFromStore();
    if (!isOutdated) await check();
    if (!isOutdated) return;
    const { reloadAttemptVersion: triedVersion, reloadAttemptAt: at } = await api.storage.local.get([
      'reloadAttemptVersion',
      'reloadAttemptAt',
    ]);
    const reply = await ask({ type: 'plugin-package' }).catch(() => fieldsOf(undefined));
    const prepared = reply.ok === true ? versionIn(reply.version) : undefined;
    const wasJustTried = triedVersion === prepared && Math.abs(Date.now() - Number(at)) < BETWEEN_RELOADS;
    if (prepared && isNewer(prepared, version) && !wasJustTried) {
      await api.storage.local.set({ reloadAttemptVersion: prepared, reloadAttemptAt: Date.now() });
      say('preparedReload');
      api.runtime.reload();
      return;
    }
    const isElsewhere = versionIn(triedVersion) !== undefined && isNewer(String(triedVersion), version);
    say(isElsewhere ? 'otherFolder' : 'manualReloadHelp');
    await api.tabs.create({ url: `https://${host}/${pageFile('downloads', i18n.locale())}#browser-plugin` });
  }

  button.addEventListener('click', async () => {
    button.disabled = true;
    // Mostly, the answer is the one that stands there already.
    say('checkingVersion');
    await update().catch(() => say('updateFailed'));
    button.disabled = false;
  });
  element('reload', HTMLButtonElement).addEventListener('click', () => api.runtime.reload());

  const show = () => {
    write(element('installed', HTMLElement), t('installed', pluginLabel(platform, version)));
    // What the line said before is in another language, and the answer may take a while.
    say('checkingVersion');
    return check();
  };
  i18n.onChange(() => void show());
  const wish = wishForCursor();
  void show().then(() => {
    if (location.hash !== '#plugin-update') return;
    button.scrollIntoView({ block: 'center' });
    wish.give(button);
    button.click();
  });
}
