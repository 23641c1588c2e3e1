// What the sidebar lists: each browser's tabs, and the folders of saved pages.

import { tAny } from '../../../page/texts.ts';
import { withoutWww } from '../../../shared/addresses/hosts.ts';
import { clip } from '../../../shared/addresses/site-display.ts';
import { format, type PageDisplay } from '../../../shared/addresses/site-presentation.ts';
import type { AppState, BrowserTabRow } from '../../../shared/app-state.ts';
import { MANUAL } from '../../../shared/browsers/browser-groups.ts';
import type { SavedPageView } from '../../../shared/pages/saved-pages.ts';
import { remember } from '../../../shared/remember.ts';
import { small } from '../../../shared/search-words.ts';
import type { SavedPages } from './saved-pages.ts';

export interface ListedGroup {
  readonly id: string;
  readonly name: string;
  readonly collapsed: boolean;
  readonly count: number;
  readonly controls: boolean;
  /** Only folders have one. */
  readonly folderId?: string;
  readonly pages: readonly SavedPageView[];
  readonly tabs: readonly BrowserTabRow[];
}

type ShownAddress = { readonly url?: string; readonly title?: string };
type Rooms = AppState['rooms'];

/** Remembers how pages are shown: a row asks several times in one drawing, and a browser may have 500 rows. */
const displays = remember((url: string) => remember((title: string) => format(url, title)));
const indexes = new WeakMap<Rooms, ReadonlyMap<string, Rooms[number]>>();

export const displayOf = ({ url = '', title = '' }: ShownAddress): PageDisplay => displays(url)(title);

type Named = Pick<PageDisplay, 'name' | 'fullAddress'>;

/** Longer paths are cut by their row. */
const PATH_LENGTH = 60;

/** What tells pages of one site apart where the site's name is all they have; nothing where a title does. */
export function pathBelow({ name, fullAddress }: Named): string {
  if (!fullAddress.includes(`${name}/`)) return '';
  const { host, pathname, search } = new URL(fullAddress);
  if (withoutWww(host) !== name || pathname.length < 2) return '';
  return clip(readable(pathname) + search, PATH_LENGTH);
}

/** What tabs beside each other are called. Those with one name show the end of their paths: there they differ. */
export function tabNames(displays: readonly Named[]): string[] {
  return displays.map((display) =>
    displays.some((other) => other.name === display.name && other.fullAddress !== display.fullAddress)
      ? pathBelow(display).replace(/^.+(?=\/[^/]+\/?$)/, '…') || display.name
      : display.name,
  );
}

/** A path as people write it. */
function readable(path: string): string {
  try {
    return decodeURI(path);
  } catch {
    return path;
  }
}

export function roomOf(rooms: Rooms, id: string | null): Rooms[number] | undefined {
  const index = indexes.get(rooms) ?? new Map(rooms.map((room) => [room.id, room]));
  indexes.set(rooms, index);
  return id === null ? undefined : index.get(id);
}

/** Nothing may be told or done about such a tab. */
export const isPrivate = (tab: BrowserTabRow): boolean => tab.privacyRestricted || displayOf(tab).restricted;

const weight = ({ visible, active }: BrowserTabRow) => 2 * Number(visible) + Number(active);

/**
 * Tabs at one address share a row. A visible one speaks for them, since its page has a chat whatever the others are,
 * and best the one that the user looks at.
 */
export function oneRowPerAddress(tabs: readonly BrowserTabRow[]): BrowserTabRow[] {
  const rows: BrowserTabRow[] = [];
  const places = new Map<string, number>();
  for (const tab of tabs) {
    const address = isPrivate(tab) ? '' : displayOf(tab).fullAddress.replace(/#.*/, '');
    const place = places.get(address) ?? rows.length;
    const row = rows[place];
    if (!row || weight(tab) > weight(row)) rows[place] = tab;
    if (address) places.set(address, place);
  }
  return rows;
}

/** Tabs that didn't change are the very same in the next snapshot. */
const rowsByTabs = new WeakMap<readonly BrowserTabRow[], readonly BrowserTabRow[]>();

export function rowsOf(tabs: readonly BrowserTabRow[]): readonly BrowserTabRow[] {
  const rows = rowsByTabs.get(tabs) ?? oneRowPerAddress(tabs);
  rowsByTabs.set(tabs, rows);
  return rows;
}

type Groups = Pick<SavedPages, 'groups' | 'ordered' | 'layoutCollapsed'>;

const isShown = (page: SavedPageView) => {
  const { fullAddress, restricted } = displayOf(page);
  return fullAddress !== '' && !restricted;
};

/** The favourites first, the other folders behind the browsers, unless somebody has put them in order. */
export function listedGroups(state: AppState, saved: Groups): ListedGroup[] {
  const [favourites, ...folders] = saved.groups(state).map((group) => ({
    ...group,
    controls: false,
    pages: group.items.filter(isShown),
    tabs: [],
  }));
  const browsers = state.browsers
    .filter(({ id }) => id !== MANUAL)
    .map((group) => ({
      ...group,
      name: tAny(group.name),
      collapsed: saved.layoutCollapsed(group.id, group.collapsed),
      pages: [],
      tabs: rowsOf(group.tabs),
    }));
  return saved.ordered([...(favourites ? [favourites] : []), ...browsers, ...folders]);
}

const passes = (filter: string) => (entry: { readonly url: string; readonly title: string }) =>
  small(`${entry.title} ${entry.url}`).includes(filter);

/** A filter hides groups without a match, and looks into folded ones. */
export function filtered(groups: readonly ListedGroup[], filter: string): readonly ListedGroup[] {
  if (!filter) return groups;
  return groups
    .map((group) => ({
      ...group,
      collapsed: false,
      pages: group.pages.filter(passes(filter)),
      tabs: group.tabs.filter(passes(filter)),
    }))
    .filter((group) => group.pages.length + group.tabs.length > 0);
}

/** The whole order, with one group in front of another, or moved by one place. */
export function moved(ids: readonly string[], id: string, to: { readonly before: string } | -1 | 1): string[] {
  const rest = ids.filter((each) => each !== id);
  const place = typeof to === 'number' ? ids.indexOf(id) + to : rest.indexOf(to.before);
  return rest.toSpliced(place < 0 ? rest.length : place, 0, id);
}

/** What is new in both of a tab's rooms. */
export function unreadOf(tab: BrowserTabRow, rooms: Rooms): number {
  const unread = (roomOf(rooms, tab.pageId)?.unread ?? 0) + (roomOf(rooms, tab.siteId)?.unread ?? 0);
  return unread > 0 && isPrivate(tab) ? 0 : unread;
}
