// A page can go on from a private address to a public one without being loaded anew, and its title stays behind:
// "Account of Max" in the catalogue of a shop. Such a title doesn't leave the browser until it changes.
import type { BrowserApi, BrowserTab } from './browser-api.ts';
import type { Link } from './link.ts';
import { createSessionMap } from './session-map.ts';
import { classifyURL } from './site-keys.ts';

/** How many characters of a title would travel. */
const LENGTH = 200;

export function createPrivateTitles(api: BrowserApi, link: Link) {
  const titles = createSessionMap<number, string>(api, 'privateTitles');
  /** The page of each tab, by the last news of it. */
  const latestPages = new Map<number, string | undefined>();
  const ready = Promise.all([link.settings.promise, titles.known]);

  /** A list of tabs can be ahead of the news: its title may have come while the tab was still at its private page. */
  const isAhead = ({ id, url }: BrowserTab): boolean =>
    id !== undefined && titles.has(id) && latestPages.has(id) && latestPages.get(id) !== url;

  function isPrivate(tab: BrowserTab): boolean {
    const { id, url, title = '' } = tab;
    if (id === undefined) return false;
    if (isAhead(tab)) return true;
    const seen = title.slice(0, LENGTH);
    const before = titles.get(id);
    // Between two pages there is a moment without a title.
    if (!seen || seen === before) return before !== undefined;
    if (classifyURL(url).allowed) titles.delete(id);
    else titles.set(id, seen);
    return titles.has(id);
  }

  return {
    known: titles.known,
    /**
     * May be asked once `known`: whether the tab still has the title of a private page. It learns from every answer.
     */
    isPrivate,
    isAhead,
    /** Has to be told of every change, also while the app isn't there. Without tabs, it looks at all of them. */
    async notice(tabs?: readonly BrowserTab[]): Promise<void> {
      await ready;
      if (!link.enabled) return;
      for (const tab of tabs ?? (await api.tabs.query({}).catch(() => []))) {
        if (tab.id !== undefined) latestPages.set(tab.id, tab.url);
        isPrivate(tab);
      }
    },
    /** The tab is gone, or lives on under another id: browsers do that when they put it to rest. */
    replace(id: number, by?: number): void {
      latestPages.delete(id);
      // The title moves after what is still to be noticed of the tab.
      void ready.then(() => {
        const title = titles.get(id);
        titles.delete(id);
        if (by !== undefined && title !== undefined) titles.set(by, title);
      });
    },
  };
}

export type PrivateTitles = ReturnType<typeof createPrivateTitles>;
