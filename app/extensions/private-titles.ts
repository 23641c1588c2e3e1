// A page can go on from a private address to a public one without being loaded anew, and its title stays behind:
// "Account of Max" in the catalogue of a shop. Such a title doesn't leave the browser until it changes.
import type { BrowserApi, BrowserTab } from './browser-api.ts';
import type { Link } from './link.ts';
import { createSessionMap } from './session-map.ts';
import { classifyURL } from './site-keys.ts';

/** As much of a title as would travel. */
const LENGTH = 200;

export function createPrivateTitles(api: BrowserApi, link: Link) {
  const titles = createSessionMap<number, string>(api, 'privateTitles');

  function isPrivate({ id, url, title = '' }: BrowserTab): boolean {
    if (id === undefined) return false;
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
    /** Once `known`: whether the tab still has the title of a private page. It learns from every answer. */
    isPrivate,
    /** To be told of every change, also while the app isn't there. Without tabs, it looks at all of them. */
    async notice(tabs?: readonly BrowserTab[]): Promise<void> {
      await Promise.all([link.settings.promise, titles.known]);
      if (!link.enabled) return;
      for (const tab of tabs ?? (await api.tabs.query({}).catch(() => []))) isPrivate(tab);
    },
    forget(id: number): void {
      void titles.known.then(() => titles.delete(id));
    },
  };
}

export type PrivateTitles = ReturnType<typeof createPrivateTitles>;
