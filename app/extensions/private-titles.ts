// A page can go on from a private address to a public one without being loaded anew, and its title stays behind:
// "Account of Max" in the catalogue of a shop. Such a title doesn't leave the browser until it changes.
import { isRecord } from '../shared/is-record.ts';
import type { BrowserApi, BrowserTab } from './browser-api.ts';
import type { Link } from './link.ts';
import { classifyURL } from './site-keys.ts';

const KEY = 'privateTitles';
/** As much of a title as would travel. */
const LENGTH = 200;

export function createPrivateTitles(api: BrowserApi, link: Link) {
  const titles = new Map<number, string>();
  /** The worker is stopped between two events. This storage outlives it, and is never written to the disk. */
  const known = api.storage.session.get([KEY]).then(
    ({ [KEY]: stored }) => {
      for (const [id, title] of Object.entries(isRecord(stored) ? stored : {})) titles.set(Number(id), String(title));
    },
    () => undefined,
  );
  const store = () => api.storage.session.set({ [KEY]: Object.fromEntries(titles) }).catch(() => undefined);

  function isPrivate({ id, url, title = '' }: BrowserTab): boolean {
    if (id === undefined) return false;
    const seen = title.slice(0, LENGTH);
    const before = titles.get(id);
    // Between two pages there is a moment without a title.
    if (!seen || seen === before) return before !== undefined;
    if (!classifyURL(url).allowed) titles.set(id, seen);
    else if (!titles.delete(id)) return false;
    void store();
    return titles.has(id);
  }

  return {
    known,
    /** Once `known`: whether the tab still has the title of a private page. It learns from every answer. */
    isPrivate,
    /** To be told of every change, also while the app isn't there. Without tabs, it looks at all of them. */
    async notice(tabs?: readonly BrowserTab[]): Promise<void> {
      await Promise.all([link.settings.promise, known]);
      if (!link.enabled) return;
      for (const tab of tabs ?? (await api.tabs.query({}).catch(() => []))) isPrivate(tab);
    },
    forget(id: number): void {
      void known.then(() => {
        if (titles.delete(id)) void store();
      });
    },
  };
}

export type PrivateTitles = ReturnType<typeof createPrivateTitles>;
