// The tabs in which the web app is open and said hello: they alone learn of this browser, and of the user's others.
import type { SanitizedTab } from '../../shared/addresses/tab-sanitizer.ts';
import type { HubBrowser, TabFocus } from '../../shared/browsers/extension-messages.ts';
import type { BrowserApi } from '../browser-api.ts';
import type { Build } from '../builds.ts';
import { isShown } from '../clean-tabs.ts';
import type { Identity } from '../identity.ts';
import { type Link, liveSocket } from '../link.ts';
import type { Protocol } from '../protocol.ts';
import { createSessionMap } from '../session-map.ts';
import type { Switches } from '../switches.ts';
import { browsersIn } from './hub.ts';
import type { OwnBrowser, Push } from './messages.ts';

export interface WebTabParts {
  readonly api: BrowserApi;
  readonly build: Build;
  readonly link: Link;
  readonly identity: Identity;
  readonly protocol: Protocol;
  readonly switches: Switches;
  /** The page is gone. */
  gone(tabId: number): void;
}

export function createWebTabs({ api, build, link, identity, protocol, switches, gone }: WebTabParts) {
  const pages = createSessionMap<number, true>(api, 'webTabs');
  let browsers: readonly HubBrowser[] = [];

  const isListening = () => switches.now().web && pages.size > 0;

  /**
   * Tells a page, and waits for nothing: a browser may freeze those that nobody looks at, and they answer hours later.
   */
  function tell(tabId: number, push: Push): void {
    api.tabs.sendMessage(tabId, push, { frameId: 0 }).catch(() => {
      // The browser may also have thrown the page away: it says hello when it comes back.
      pages.delete(tabId);
      gone(tabId);
    });
  }
  function tellAll(push: Push): void {
    for (const tabId of pages.keys()) tell(tabId, push);
  }

  function subscribe(refresh = false): void {
    if (liveSocket(link)) link.say({ type: 'web-hub', enabled: isListening(), ...(refresh ? { refresh } : {}) });
  }

  const ownBrowser = (clientId: string): OwnBrowser => ({
    ...protocol.metadata(),
    clientId,
    version: api.runtime.getManifest().version,
    platform: build.platform,
    updateControl: true,
    followEnabled: link.followEnabled,
  });

  return {
    known: pages.known,
    isListening,
    has: (tabId: number): boolean => switches.now().web && pages.has(tabId),
    subscribe,
    ownBrowser,
    /** True for a page that wasn't there before. */
    add(tabId: number): boolean {
      const isNew = !pages.has(tabId);
      pages.set(tabId, true);
      return isNew;
    },
    leave: (tabId: number): void => void pages.known.then(() => pages.delete(tabId)),
    /** Takes the app's list of browsers that let the web app see them; an empty one when the app is gone. */
    hear(list: unknown): void {
      browsers = browsersIn(list);
      if (isListening()) tellAll({ type: 'hub', browsers });
    },
    tellBrowsers: () => tellAll({ type: 'hub', browsers }),
    async publish(tabs: readonly SanitizedTab[], focus: TabFocus | null): Promise<void> {
      if (!isListening()) return;
      const own = ownBrowser(await identity.clientId());
      // The web app lists the same tabs of this browser as the desktop app does of all.
      const seen = tabs.filter((tab) => isShown(tab) || tab.privacyRestricted);
      if (isListening()) tellAll({ ...own, type: 'tabs', focus, tabs: seen });
    },
    alert(key: string): void {
      if (switches.now().web) tellAll({ type: 'site-alert', key });
    },
    /** Runs when the user no longer lets the web app see anything. */
    async disconnect(): Promise<readonly number[]> {
      await pages.known;
      const disconnectedPages = [...pages.keys()];
      browsers = [];
      tellAll({ type: 'disconnected' });
      pages.clear();
      subscribe();
      return disconnectedPages;
    },
  };
}

export type WebTabs = ReturnType<typeof createWebTabs>;
