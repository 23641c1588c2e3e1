// The page behind the toolbar button. It keeps nothing: storage says what is, and the worker does what is asked.
import { PRODUCT_HOST } from '../../shared/build-settings.ts';
import { isRecord } from '../../shared/is-record.ts';
import { type BrowserApi, browserApi } from '../browser-api.ts';
import { buildOf, isSharing } from '../builds.ts';
import { createI18n } from '../i18n.ts';
import { isBrave } from '../identity.ts';
import { createProtocol } from '../protocol.ts';
import { publish } from '../publish.ts';
import { sanitizeTab } from '../site-keys.ts';
import type { WorkerRequest } from '../worker-requests.ts';
import { createEye } from './eye.ts';
import { createGrants, GRANTS } from './grants.ts';
import { element, optional, type Popup, translate, write } from './page.ts';
import { createPairing } from './pairing.ts';

const STATUS_TEXTS: Readonly<Record<string, string>> = {
  connected: 'connected',
  offline: 'offline',
  connecting: 'connecting',
  'bad-token': 'badToken',
  paused: 'paused',
  'native-off': 'nativeOff',
  'protocol-mismatch': 'protocolMismatch',
};
const READ = [...GRANTS, 'grantSetupComplete', 'pairingToken', 'status', 'tabCount', 'hiddenTabIds'];
/** A worker that doesn't answer must not keep the page empty. */
const LONGEST_WAKE = 1500;

const api = browserApi();
const i18n = createI18n(api);
const protocol = createProtocol(i18n.t);
publish(protocol);
let said = '';

function feedback(key: string): void {
  said = key;
  write(element('feedback', HTMLElement), key && i18n.t(key));
}

function localize(): void {
  translate(i18n);
  element('language', HTMLSelectElement).value = i18n.choice();
  const ending = i18n.locale() === 'de' ? '.html' : `.${i18n.locale()}.html`;
  element('privacy', HTMLAnchorElement).href = `https://${PRODUCT_HOST}/datenschutz${ending}#browser-daten`;
  element('help', HTMLAnchorElement).href = `https://${PRODUCT_HOST}/ANLEITUNG${ending}#browser-schalter`;
  feedback(said);
}

function followTheme(): void {
  const dark = matchMedia('(prefers-color-scheme: dark)');
  const show = () => {
    document.documentElement.dataset.theme = dark.matches ? 'dark' : 'light';
  };
  dark.addEventListener('change', show);
  show();
}

/** Somebody opened the file itself. */
function explain(): void {
  write(element('status', HTMLElement), i18n.t('notInstalled'));
  element('pairing', HTMLDetailsElement).open = true;
  feedback('installHelp');
  element('pair', HTMLFormElement).addEventListener('submit', (event) => {
    event.preventDefault();
    feedback('installFirst');
  });
}

async function start(api: BrowserApi): Promise<void> {
  const build = buildOf(api);
  const ask = async (request: WorkerRequest): Promise<boolean> => {
    const reply = await api.runtime.sendMessage({ ...request, ...protocol.metadata() }).catch(() => undefined);
    return isRecord(reply) && reply.ok === true;
  };
  const popup: Popup = { api, build, i18n, ask, feedback, render };
  let newest = 0;
  let sharing = !build.asksFirst;
  let shownStatus = '';
  const showGrants = createGrants(popup);
  const showTab = createEye(popup);
  const showPairing = createPairing(popup, () => sharing);

  async function render(): Promise<void> {
    const mine = ++newest;
    const stored = await api.storage.local.get(READ);
    const allowed = isSharing(build, stored);
    // Without the user's leave we don't even look.
    const [active] = allowed ? await api.tabs.query({ active: true, lastFocusedWindow: true }).catch(() => []) : [];
    if (mine !== newest) return;
    sharing = allowed;
    const native = !build.asksFirst || stored.nativeEnabled !== false;
    const status = typeof stored.status === 'string' ? stored.status : '';
    const connected = sharing && native && status === 'connected';
    const known = !build.asksFirst && status === 'native-off' ? 'unpaired' : (STATUS_TEXTS[status] ?? 'unpaired');
    const line = element('status', HTMLElement);
    write(line, i18n.t(!sharing ? 'paused' : native ? known : 'nativeOff', stored.tabCount ?? 0));
    line.classList.toggle('on', connected);
    showGrants(stored);
    showPairing(stored, !build.asksFirst || (sharing && native));
    // What was said of the connection holds until the connection changes.
    const aboutConnection = said === 'codeSaved' || said === 'pagesReady';
    if (connected && (!said || aboutConnection)) feedback('pagesReady');
    else if (aboutConnection && status !== shownStatus && status !== 'connecting') feedback('');
    shownStatus = status;
    const hidden = Array.isArray(stored.hiddenTabIds) && stored.hiddenTabIds.includes(active?.id);
    showTab(active ? sanitizeTab({ ...active, visible: !hidden }) : null, sharing);
  }
  const refresh = () => void render().catch(() => feedback('reopen'));

  const browser = element('browser', HTMLSelectElement);
  const { browserLabel } = await api.storage.local.get(['browserLabel']);
  browser.value = typeof browserLabel === 'string' ? browserLabel : '';
  browser.addEventListener('change', () => {
    api.storage.local.set({ browserLabel: browser.value }).catch(() => feedback('browserSaveFailed'));
  });
  optional('manage')?.addEventListener('click', () => {
    api.tabs.create({ url: `chrome://extensions/?id=${api.runtime.id}` }).catch(() => feedback('settingFailed'));
  });

  if (await isBrave()) void ask({ type: 'brave' });
  void api.action.getUserSettings?.().then(
    ({ isOnToolbar }) => element('pin', HTMLElement).toggleAttribute('hidden', isOnToolbar === true),
    () => undefined,
  );
  // Storage may still tell of a connection that ended with the worker; once awake, the worker corrects it.
  await Promise.race([ask({ type: 'wake' }), new Promise((done) => setTimeout(done, LONGEST_WAKE))]);
  api.storage.onChanged.addListener(refresh);
  i18n.onChange(refresh);
  refresh();
}

followTheme();
i18n.onChange(localize);
void i18n.ready.then(() => {
  localize();
  const language = element('language', HTMLSelectElement);
  language.addEventListener('change', () => {
    i18n.setLocale(language.value).catch(() => feedback('settingFailed'));
  });
  if (api) void start(api).catch(() => feedback('reopen'));
  else explain();
});
