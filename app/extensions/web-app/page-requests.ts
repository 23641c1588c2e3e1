// What pages of the web app may ask for. A page that hasn't said hello, or asks for what isn't allowed, gets no answer.
import type { BrowserApi, Sender } from '../browser-api.ts';
import type { Environment } from '../environment.ts';
import type { Identity } from '../identity.ts';
import type { Protocol } from '../protocol.ts';
import type { Switches } from '../switches.ts';
import type { Tabs } from '../tabs.ts';
import type { AskApp } from './ask-app.ts';
import type { WebTabs } from './web-tabs.ts';

export interface PageRequestParts {
  readonly api: BrowserApi;
  readonly identity: Identity;
  readonly protocol: Protocol;
  readonly switches: Switches;
  readonly tabs: Tabs;
  readonly pages: WebTabs;
  readonly ask: AskApp['ask'];
  setPolicy(page: number, allowed: unknown): Promise<void>;
  /** A page came back, and with it perhaps the app. */
  resume(): Promise<void>;
}

type Fields = Readonly<Record<string, unknown>>;

const isChallenge = (value: unknown): value is string => typeof value === 'string' && /^[0-9a-f]{64}$/.test(value);

export function createPageRequests(parts: PageRequestParts, { after }: Pick<Environment, 'after'>) {
  const { api, identity, protocol, switches, tabs, pages, ask } = parts;

  async function hello(page: number): Promise<object> {
    const revision = switches.revision();
    const clientId = await identity.clientId();
    const isOpen = await api.tabs.get(page).then(
      () => true,
      () => false,
    );
    if (!switches.now().web || revision !== switches.revision() || !isOpen) return { available: false };
    const isNew = pages.add(page);
    pages.subscribe(isNew);
    if (isNew) void parts.resume();
    tabs.schedule();
    // The page has its answer by then, and also wants to know the user's other browsers.
    after(0, pages.tellBrowsers);
    return { ...pages.ownBrowser(clientId), available: true, name: identity.name() };
  }

  /** `page` is the tab that asks. */
  async function answer(page: number, fields: Fields): Promise<object | undefined> {
    const { action, tabId, visible, allowed, clientId, challenge } = fields;
    await Promise.all([switches.ready(), pages.known]);
    const isKnown = pages.has(page);
    const isOther = typeof clientId === 'string' && clientId !== (await identity.clientId());
    if (action === 'account-login' && isKnown && isChallenge(challenge)) {
      const { ok, ticket } = { ok: false, ticket: undefined, ...(await ask({ type: 'web-login', challenge })) };
      return ok === true ? { ok, ticket } : { ok: false };
    }
    if ((action === 'plugin-update' || action === 'visibility') && isKnown && isOther) {
      const command = { type: 'web-control', clientId, action } as const;
      const wanted = action === 'visibility' ? { tabId: Number(tabId), visible: visible === true } : {};
      return { ok: (await ask({ ...command, ...wanted }))?.ok === true };
    }
    if (action === 'plugin-update' && isKnown) {
      const update = { url: api.runtime.getURL('popup.html#plugin-update') };
      return api.tabs.create(update).then(
        () => ({ ok: true }),
        () => ({ ok: false }),
      );
    }
    if (action === 'presence-policy' && isKnown) {
      await parts.setPolicy(page, allowed ?? null);
      return { ok: true };
    }
    if (action === 'leave') {
      pages.leave(page);
      await parts.setPolicy(page, null);
      return { ok: true };
    }
    if (action === 'hello') return hello(page);
    if (!switches.now().sharing) return { available: false };
    if (action === 'visibility' && isKnown) return { ok: await tabs.setVisibility(tabId, visible) };
    return undefined;
  }

  return {
    /** The tab that asks, if it shows the web app itself: in no frame, and in no private window. */
    pageOf({ tab, frameId, url = '' }: Sender): number | undefined {
      return frameId === 0 && tab && !tab.incognito && protocol.officialURL(url) ? tab.id : undefined;
    },
    answer,
  };
}
