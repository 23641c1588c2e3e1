// The page behind the toolbar button. It keeps nothing: storage says what is, and the worker does what is asked.
import { keepCursor } from '../../page/kit/cursor.ts';
import { ignoreDoubleClicks } from '../../page/kit/ignore-double-click.ts';
import { keepFocus } from '../../page/kit/keep-focus.ts';
import { fieldsOf } from '../../shared/is-record.ts';
import { pageAddress } from '../../shared/site-pages.ts';
import { type BrowserApi, browserApi } from '../browser-api.ts';
import { buildOf, isSharing } from '../builds.ts';
import { createPolicies } from '../hints/policies.ts';
import { createI18n } from '../i18n.ts';
import { isBrave } from '../identity.ts';
import { createProtocol } from '../protocol.ts';
import { publish } from '../publish.ts';
import { sanitizeTab } from '../site-keys.ts';
import { HINTS_CONSENT } from '../switches.ts';
import type { WorkerRequest } from '../worker-requests.ts';
import { installAppearance } from './appearance.ts';
import { createEye } from './eye.ts';
import { createGrants, GRANTS } from './grants.ts';
import { element, type Fields, optional, type Popup, translate, write } from './page.ts';
import { createPairing } from './pairing.ts';
import { createSiteAccess } from './site-access.ts';
import { createSitePanel } from './site-panel.ts';
import { createUpdates } from './updates.ts';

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
/** Why a selected text can't be discussed: the end of the address under which the worker opened the page. */
const SELECTIONS: Readonly<Record<string, string>> = {
  '#quote-too-long': 'quoteTooLong',
  '#quote-protected': 'quoteProtected',
  '#quote-open-failed': 'quoteOpenFailed',
};
/** Whoever has pressed one of these stays hidden: a space that is to scroll doesn't press it again. */
const HIDING = '#eye, #share';
/** A worker that doesn't answer must not keep the page empty. */
const LONGEST_WAKE = 1500;

const api = browserApi();
const i18n = createI18n(api);
const protocol = createProtocol(i18n.t);
publish(protocol);
let feedbackKey = '';

function feedback(key: string): void {
  feedbackKey = key;
  write(element('feedback', HTMLElement), key && i18n.t(key));
}

function localize(): void {
  translate(i18n);
  element('language', HTMLSelectElement).value = i18n.choice();
  element('privacy', HTMLAnchorElement).href = `${pageAddress('datenschutz', i18n.locale())}#browser-daten`;
  element('help', HTMLAnchorElement).href = `${pageAddress('ANLEITUNG', i18n.locale())}#browser-schalter`;
  const selection = SELECTIONS[location.hash];
  const notice = element('selection', HTMLElement);
  notice.hidden = !selection;
  if (selection) write(notice, i18n.t(selection));
  feedback(feedbackKey);
}

function followTheme(): void {
  const dark = matchMedia('(prefers-color-scheme: dark)');
  const show = () => {
    document.documentElement.dataset.theme = dark.matches ? 'dark' : 'light';
  };
  dark.addEventListener('change', show);
  show();
}

/** Explains the page to somebody who opened its file itself. */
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
  const ask = async (request: WorkerRequest) =>
    fieldsOf(await api.runtime.sendMessage({ ...request, ...protocol.metadata() }));
  const done = (request: WorkerRequest) =>
    ask(request).then(
      ({ ok }) => ok === true,
      () => false,
    );
  const popup: Popup = { api, build, i18n, ask, done, feedback, render };
  let newest = 0;
  let sharing = !build.asksFirst;
  let shownStatus = '';
  /** Storage may tell of a connection that ended with the worker; once awake, the worker corrects it. */
  let isAwake = false;
  const grants = createGrants(popup);
  const showTab = createEye(popup);
  const pairing = createPairing(popup, () => sharing);

  async function render(): Promise<void> {
    const renderNumber = ++newest;
    const read = await api.storage.local.get(READ);
    const agreed = !build.asksConsent || (await api.permissions.contains(HINTS_CONSENT).catch(() => false));
    const stored: Fields = { ...read, activityEnabled: read.activityEnabled === true && agreed };
    const allowed = isSharing(build, stored);
    // Without the user's leave we don't even look.
    const [active] = allowed ? await api.tabs.query({ active: true, lastFocusedWindow: true }).catch(() => []) : [];
    // Whoever pauses or hides in the app is told so here as well.
    const policies = createPolicies(api);
    await policies.known;
    if (renderNumber !== newest) return;
    sharing = allowed;
    grants.show(stored);
    if (isAwake) showConnection(stored);
    const hidden = Array.isArray(stored.hiddenTabIds) && stored.hiddenTabIds.includes(active?.id);
    showTab(active ? sanitizeTab({ ...active, visible: !hidden }) : null, sharing, policies.allow(Number(active?.id)));
  }
  function showConnection(stored: Fields): void {
    const native = !build.asksFirst || stored.nativeEnabled !== false;
    const status = typeof stored.status === 'string' ? stored.status : '';
    const connected = sharing && native && status === 'connected';
    const statusKey = !build.asksFirst && status === 'native-off' ? 'unpaired' : (STATUS_TEXTS[status] ?? 'unpaired');
    const line = element('status', HTMLElement);
    const text = !sharing ? 'paused' : native ? statusKey : 'nativeOff';
    const { way } = pairing;
    if (text !== 'unpaired') write(line, i18n.t(text, stored.tabCount ?? 0));
    else {
      write(way, i18n.t(text));
      if (way.parentElement !== line) line.replaceChildren(way);
      delete line.dataset.i18n;
    }
    line.classList.toggle('on', connected);
    pairing.show(stored, !build.asksFirst || (sharing && native));
    // What was said of the connection holds until the connection changes.
    const aboutConnection = ['codeSaved', 'pagesReady', ...Object.values(STATUS_TEXTS)].includes(feedbackKey);
    if (connected && (!feedbackKey || aboutConnection)) feedback('pagesReady');
    else if (aboutConnection && status !== shownStatus && status !== 'connecting') {
      // After entering a code, the user doesn't see the line above any more.
      feedback(feedbackKey === 'codeSaved' ? statusKey : '');
    }
    shownStatus = status;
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

  createSiteAccess(popup);
  createSitePanel(popup, () => grants.choose('activityEnabled', true));
  createUpdates(popup);
  void installAppearance(api, document, i18n);
  void isBrave().then((brave) => brave && done({ type: 'brave' }));
  void api.action.getUserSettings?.().then(
    ({ isOnToolbar }) => element('pin', HTMLElement).toggleAttribute('hidden', isOnToolbar === true),
    () => undefined,
  );
  api.storage.onChanged.addListener(refresh);
  // A page may still load, or go on to a protected one, while somebody looks at its name and its eye.
  api.tabs.onUpdated.addListener(refresh);
  api.tabs.onActivated.addListener(refresh);
  i18n.onChange(refresh);
  refresh();
  await Promise.race([done({ type: 'wake' }), new Promise((late) => setTimeout(late, LONGEST_WAKE))]);
  isAwake = true;
  refresh();
}

followTheme();
// Of the habits that all other pages start, only these: the rest would bring the app's whole catalogue of texts.
ignoreDoubleClicks();
keepFocus();
for (const button of document.querySelectorAll(HIDING)) button.addEventListener('mousedown', keepCursor);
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
