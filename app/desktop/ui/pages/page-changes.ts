// What people do with the pages that they keep. What lies elsewhere changes first, one request after another; the list
// is saved last.

import { tAny } from '../../../page/texts.ts';
import type { AccountFavorite } from '../../../shared/pages/account-favourites.ts';
import { FAVORITES_FOLDER, MANUAL_FOLDER, type SavedPageView } from '../../../shared/pages/saved-pages.ts';
import type { Requests } from '../../../shared/requests.ts';
import { UserError } from '../../../shared/user-error.ts';
import { savedPagesModel } from './saved-list.ts';
import type { SavedPages, SavedPagesChange } from './saved-pages.ts';

export interface PageChanges {
  setFavorite(address: string, value: boolean): Promise<void>;
  move(address: string, folder: string): Promise<void>;
  createFolder(name: string): Promise<void>;
  /** Removes a page with everything behind it. */
  remove(address: string): Promise<void>;
}

export interface PageChangeParts {
  readonly pages: Pick<SavedPages, 'change'>;
  /** Sets or clears a favourite of the account, and tells everybody. */
  mark(favorite: AccountFavorite, value: boolean): Promise<unknown>;
  request<Name extends 'remove-favourite' | 'remove-page'>(name: Name, id: string): Promise<Requests[Name]['out']>;
}

const { url: normal, move, addFolder, remove } = savedPagesModel;

export const pageAt = (pages: readonly SavedPageView[], address: string): SavedPageView | undefined => {
  const url = normal(address);
  return pages.find((page) => page.url === url);
};

function folderId(): string {
  const digits = Array.from(crypto.getRandomValues(new Uint8Array(8)), (byte) => byte.toString(16).padStart(2, '0'));
  return `folder-${digits.join('')}`;
}

export function createPageChanges({ pages, mark, request }: PageChangeParts): PageChanges {
  /** Nothing happens to a page that is gone. */
  const changePage = (address: string, run: (page: SavedPageView, change: SavedPagesChange) => Promise<void>) =>
    pages.change(async (change) => {
      const page = pageAt(change.view().items, address);
      if (page) await run(page, change);
    });

  async function clearFavorites({ favorites }: SavedPageView, change: SavedPagesChange): Promise<void> {
    for (const favorite of favorites) await change.during(mark(favorite, false));
  }

  async function addFavorite({ url, title }: SavedPageView, change: SavedPagesChange): Promise<void> {
    if (!change.guest) await change.during(mark({ kind: 'layer', url, title }, true));
    const view = change.view();
    // Nothing else would keep a guest's favourite.
    const items = view.items.map((item) => (change.guest && item.url === url ? { ...item, manual: true } : item));
    await change.save(move({ ...view, items }, url, FAVORITES_FOLDER));
  }

  async function removeFavorite(page: SavedPageView, change: SavedPagesChange): Promise<void> {
    const { url, folder, manual, localFavorites } = page;
    await clearFavorites(page, change);
    for (const id of localFavorites) {
      const reply = await change.during(request('remove-favourite', id));
      if (!reply.ok) throw UserError.of(tAny(reply.error || 'Der Favorit konnte nicht entfernt werden.'));
    }
    const view = change.view();
    if (!manual) return change.save(remove(view, url));
    const items = pageAt(view.items, url) ? view.items : [...view.items, page];
    return change.save(move({ ...view, items }, url, folder === FAVORITES_FOLDER ? MANUAL_FOLDER : folder));
  }

  return {
    setFavorite: (address, value) => changePage(address, value ? addFavorite : removeFavorite),
    move: (address, folder) => pages.change((change) => change.save(move(change.view(), address, folder))),
    createFolder: (name) => pages.change((change) => change.save(addFolder(change.view(), name, folderId()))),
    remove: (address) =>
      changePage(address, async (page, change) => {
        await clearFavorites(page, change);
        // The page goes even if these can't be removed.
        for (const id of page.localFavorites) await change.during(request('remove-favourite', id).catch(() => {}));
        for (const id of page.manualIds) await change.during(request('remove-page', id).catch(() => {}));
        await change.save(remove(change.view(), page.url));
      }),
  };
}
