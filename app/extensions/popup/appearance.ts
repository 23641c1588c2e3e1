// Colours, density, corners and a short notice that the maker can change without a new version of the extension.
// Without them, or without the user's leave, the popup looks as its style sheet says.
import { PRODUCT_HOST } from '../../shared/build-settings.ts';
import { fieldsOf } from '../../shared/is-record.ts';
import type { BrowserApi } from '../browser-api.ts';
import type { I18n } from '../i18n.ts';
import { readLimited } from '../read-limited.ts';
import { type ExtensionAppearance, type Notice, validateAppearance } from './appearance-rules.ts';

const ADDRESS = `https://${PRODUCT_HOST}/browser-extension-appearance.json`;
const CACHE = 'tivoraAppearanceV1';
const LONGEST_ANSWER = 8192;
const LONGEST_WAIT = 3000;
const FRESH = 120_000;
const KEPT = 86_400_000;

/** Loads the document. Fails for what is no text, or no JSON. */
export async function readAppearance(get: typeof fetch, signal: AbortSignal): Promise<ExtensionAppearance | undefined> {
  const answer = await get(ADDRESS, {
    credentials: 'omit',
    cache: 'no-store',
    redirect: 'error',
    referrerPolicy: 'no-referrer',
    signal,
  });
  const isJson = /^application\/json(?:[\s;]|$)/i.test(answer.headers.get('content-type') ?? '');
  if (answer.ok && isJson && answer.body)
    return validateAppearance(JSON.parse(await readLimited(answer, LONGEST_ANSWER)));
  void answer.body?.cancel().catch(() => undefined);
  return undefined;
}

export async function installAppearance(
  api: BrowserApi,
  page: Document,
  i18n: I18n,
  get: typeof fetch = (...request) => fetch(...request),
  now: () => number = Date.now,
): Promise<void> {
  const box = page.getElementById('notice');
  if (!box) return;
  const home = { parent: box.parentElement, next: box.nextElementSibling };
  const footer = page.getElementById('notice-footer');
  const root = page.documentElement;
  let current: ExtensionAppearance | undefined;
  let newest = 0;
  let download: AbortController | undefined;

  const place = (atEnd: boolean) => {
    if (atEnd && footer) {
      if (box.parentElement !== footer) footer.append(box);
    } else if (box.parentElement !== home.parent) {
      home.parent?.insertBefore(box, home.next?.parentElement === home.parent ? home.next : null);
    }
  };

  const show = () => {
    for (const name of ['accent', 'highlight', 'surface'] as const) {
      if (current) root.style.setProperty(`--tvr-${name}`, current.palette[name]);
      else root.style.removeProperty(`--tvr-${name}`);
    }
    for (const name of ['density', 'corners'] as const) {
      if (current) root.setAttribute(`data-tvr-${name}`, current.layout[name]);
      else root.removeAttribute(`data-tvr-${name}`);
    }
    place(current?.layout.noticePosition === 'bottom');
    const noticeTexts = current?.notices[i18n.locale()] ?? {};
    for (const line of box.querySelectorAll<HTMLElement>('[data-notice]')) {
      const text = noticeTexts[line.dataset.notice as keyof Notice] ?? '';
      line.textContent = text;
      line.hidden = !text;
    }
    box.hidden = !Object.values(noticeTexts).some(Boolean);
  };

  function change(next: ExtensionAppearance | undefined): void {
    current = next;
    show();
  }

  /** `allowed` is what the user just chose. */
  async function refresh(allowed?: boolean): Promise<void> {
    const refreshNumber = ++newest;
    download?.abort();
    if (allowed === false) return change(undefined);
    const stored = await api.storage.local.get([CACHE, 'appearanceEnabled', 'grantSetupComplete']);
    if (refreshNumber !== newest) return;
    const isAllowed = allowed === true || stored.appearanceEnabled !== false;
    if (stored.grantSetupComplete !== true || !isAllowed) return change(undefined);
    const { value, checkedAt } = fieldsOf(stored[CACHE]);
    const age = now() - Number(checkedAt);
    change(Number.isInteger(age) && age >= 0 && age <= KEPT ? validateAppearance(value) : undefined);
    if (current && age < FRESH) return;
    const attempt = new AbortController();
    download = attempt;
    const signal = AbortSignal.any([attempt.signal, AbortSignal.timeout(LONGEST_WAIT)]);
    const next = await readAppearance(get, signal);
    if (!next || refreshNumber !== newest || signal.aborted) return;
    change(next);
    await api.storage.local.set({ [CACHE]: { value: next, checkedAt: now() } });
  }
  // Whatever goes wrong, what is shown stays.
  const start = (allowed?: boolean) => refresh(allowed).catch(() => undefined);

  api.storage.onChanged.addListener((changes, area) => {
    const { appearanceEnabled, grantSetupComplete } = changes;
    if (area !== 'local' || !(appearanceEnabled || grantSetupComplete)) return;
    const value = appearanceEnabled?.newValue;
    void start(typeof value === 'boolean' ? value : undefined);
  });
  i18n.onChange(show);
  await i18n.ready;
  await start();
}
