// The websites that somebody keeps, as the main window shows them: an account's list follows it to every device, a
// guest's stays on this one.

import { t } from '../../../page/texts.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { MANUAL } from '../../../shared/browsers/browser-groups.ts';
import { type AccountFavorite, isFavouriteKind } from '../../../shared/pages/account-favourites.ts';
import {
  FAVORITES_FOLDER,
  MANUAL_FOLDER,
  type SavedFolder,
  type SavedPagesDocument,
  type SavedPagesView,
  type SavedPageView,
} from '../../../shared/pages/saved-pages.ts';
import { createSerialQueue } from '../../../shared/serial-queue.ts';
import { foldedIn, groupOf, inOrder, laidOut, type SavedPagesLayout } from './group-layout.ts';
import { lastResult } from './last-result.ts';
import { addressesOf, savedKey, sourcesOf } from './page-sources.ts';
import {
  type ListChange,
  openSavedList,
  ownerOfPages,
  type SavedList,
  type SavedListParts,
  savedPagesModel,
} from './saved-list.ts';

/** A folder, as a group of the sidebar. */
export interface SavedFolderGroup {
  readonly id: string;
  readonly name: string;
  readonly savedFolder: true;
  readonly folderId: string;
  readonly items: readonly SavedPageView[];
  readonly count: number;
  readonly collapsed: boolean;
}

/** One change, from its first request to its last. */
export interface SavedPagesChange extends ListChange {
  /** The pages as they are now: each step takes them afresh. */
  view(): SavedPagesView;
}

export interface SavedPages {
  update(state: AppState): void;
  /** Settles once this device's copy is read, so that the first picture is the right one. */
  ready(): Promise<void>;
  groups(state?: AppState): readonly SavedFolderGroup[];
  ordered<Group extends { readonly id: string }>(groups: readonly Group[]): Group[];
  layout(change: unknown): { readonly ok: boolean };
  layoutCollapsed(id: string, fallback: boolean): boolean;
  folderName(folder: SavedFolder): string;
  snapshot(): SavedPagesView;
  readonly version: number;
  readonly owner: string;
  /** The account's list is there; without it nothing may change. */
  readonly confirmed: boolean;
  /** Asks for the account's list, and fails with a text for the user. */
  load(): Promise<void>;
  /** Takes over what other devices have changed since. */
  catchUp(): Promise<void>;
  /** Runs changes one after another. Without the account's list they are refused before anything is asked. */
  change<Result>(run: (change: SavedPagesChange) => Promise<Result>): Promise<Result>;
  /** An account favourite was set or cleared. */
  favoriteChanged(favorite: AccountFavorite, value: boolean): void;
  /** Somebody added this page by hand: it comes back, even if it was removed once. */
  welcome(address: string): void;
  /** To be called when the favourites or tabs behind the saved pages may have changed. */
  refresh(): void;
}

export interface SavedPagesParts extends Pick<SavedListParts, 'ask' | 'readCopy' | 'keepCopy' | 'full'> {
  /** The very same list while nothing has changed. */
  sidebarFavorites(state: AppState): readonly AccountFavorite[];
  announce(event: 'tivora-saved-pages-changed' | 'tivora-sidebar-favorites'): void;
  /** Ends the chat of a page of this device. */
  leavePage(id: string): void;
}

type Tabs = AppState['browsers'][number]['tabs'];
const NO_TABS: Tabs = [];

const manualTabs = ({ browsers }: AppState): Tabs => browsers.find(({ id }) => id === MANUAL)?.tabs ?? NO_TABS;

export function folderName({ id, name }: SavedFolder): string {
  if (id === FAVORITES_FOLDER) return t('Favoriten');
  return id === MANUAL_FOLDER ? t('Manuell hinzugefügt') : name;
}

function groupsOf(view: SavedPagesView, layout: SavedPagesLayout): readonly SavedFolderGroup[] {
  const folders = new Map<string, SavedPageView[]>(view.folders.map(({ id }) => [id, []]));
  for (const item of view.items) folders.get(item.folder)?.push(item);
  return view.folders.map((folder) => {
    const id = groupOf(folder.id);
    const items = folders.get(folder.id) ?? [];
    return {
      id,
      name: folderName(folder),
      savedFolder: true,
      folderId: folder.id,
      items,
      count: items.length,
      collapsed: foldedIn(layout, id) === true,
    };
  });
}

const viewOf = (
  document: SavedPagesDocument,
  localFavorites: AppState['workspaceFavorites'],
  own: readonly AccountFavorite[],
  others: readonly AccountFavorite[],
  manual: Tabs,
): SavedPagesView =>
  savedPagesModel.merge(document, sourcesOf({ localFavorites, favorites: [...own, ...others], manual }));

/** Begins with the first snapshot. */
export function createSavedPages(first: AppState, parts: SavedPagesParts): SavedPages {
  let latest = first;
  let version = 0;
  let announced: readonly unknown[] = [];
  let text = '';
  const viewFrom = lastResult(viewOf);
  const groupsFrom = lastResult(groupsOf);
  let list = open();
  let inTurn = createSerialQueue();

  function open(): SavedList {
    const { ask, readCopy, keepCopy, full } = parts;
    return openSavedList(latest, {
      ask,
      readCopy,
      keepCopy,
      full,
      changed: announce,
      stored() {
        leaveRemoved();
        announce();
        parts.announce('tivora-sidebar-favorites');
      },
    });
  }

  /**
   * Leaves the chats of pages that another device has removed. Without a row here, their owner would be seen there, and
   * couldn't leave. The page that is open stays as long as it is read.
   */
  function leaveRemoved(): void {
    if (!list.confirmed) return;
    const removed = new Set(list.document.removed);
    for (const tab of manualTabs(latest)) {
      const isRead = tab.pageId === latest.selectedPage;
      if (!isRead && addressesOf(tab).some((address) => removed.has(address))) parts.leavePage(String(tab.id));
    }
  }

  function view(state = latest): SavedPagesView {
    const others = parts.sidebarFavorites(state);
    return viewFrom(list.document, state.workspaceFavorites, list.favorites, others, manualTabs(state));
  }

  /** A push without news ends at the first comparison. */
  function announce(): void {
    const now = [list.owner, view(), list.layout];
    if (now.every((part, at) => part === announced[at])) return;
    announced = now;
    const said = JSON.stringify(now);
    if (said === text) return;
    text = said;
    version++;
    parts.announce('tivora-saved-pages-changed');
  }

  function noticeNewPages(before: Tabs, tabs: Tabs): void {
    if (tabs === before) return;
    const known = new Set(before.map(({ id }) => id));
    list.comeBack(tabs.filter(({ id }) => !known.has(id)).flatMap(addressesOf));
  }

  return {
    update(state) {
      const before = latest;
      latest = state;
      if (list.owner === ownerOfPages(state)) noticeNewPages(manualTabs(before), manualTabs(state));
      else {
        list.end();
        list = open();
        inTurn = createSerialQueue();
      }
      announce();
    },
    catchUp: () => list.catchUp(),
    ready: () => list.ready,
    groups: (state) => groupsFrom(view(state), list.layout),
    ordered: (groups) => inOrder(list.layout, groups),
    layout(change) {
      const next = laidOut(list.layout, change);
      if (next) list.arrange(next);
      return { ok: next !== undefined };
    },
    layoutCollapsed: (id, fallback) => foldedIn(list.layout, id) ?? fallback,
    folderName,
    snapshot: () => view(),
    get version() {
      return version;
    },
    get owner() {
      return list.owner;
    },
    get confirmed() {
      return list.confirmed;
    },
    load: () => list.load(),
    change(run) {
      // When this change has its turn, another account's list may be there.
      const asked = list;
      return inTurn(() => asked.change((change) => run({ ...change, view: () => view() })));
    },
    favoriteChanged(favorite, value) {
      if (!isFavouriteKind(favorite.kind) || !savedPagesModel.url(favorite.url)) return;
      const key = savedKey(favorite);
      const others = list.favorites.filter((other) => savedKey(other) !== key);
      list.setFavorites(value ? [favorite, ...others] : others);
      if (value) list.comeBack(addressesOf(favorite));
    },
    welcome: (address) => list.comeBack(addressesOf({ url: address })),
    refresh: announce,
  };
}
