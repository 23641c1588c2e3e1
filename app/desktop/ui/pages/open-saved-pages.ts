// Saved pages and favourites in the main window. The detached ones have no list of pages.

import { toast } from '../../../page/kit/toast.ts';
import { t } from '../../../page/texts.ts';
import { onConnected } from '../../../page/try-again.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { askServer } from '../ground/ask-server.ts';
import { request } from '../ground/bridge.ts';
import { appState, onState } from '../ground/state.ts';
import { type Favourites, ownerOfFavourites } from './favourites.ts';
import { favourites, hearOtherWindows } from './own-favourites.ts';
import { createSavedPages, type SavedPages } from './saved-pages.ts';

/**
 * The app may run for weeks, while its user changes their pages on other devices: anyone who comes back to it finds that.
 * So does an app that was away from the server: it would be seen again in the chats of pages that were removed meanwhile.
 */
const CURRENT = 300_000;
/** How often an app looks to which nobody comes back: its owner is seen in those chats all the while. */
const UNATTENDED = 3_600_000;

const announce = (event: string) => void window.dispatchEvent(new Event(event));

export interface OpenedPages {
  readonly pages: SavedPages;
  readonly favourites: Favourites;
}

let savedPages: SavedPages | undefined;

/** Puts a page that was added by hand back into the list, even if another device has removed it meanwhile. */
export const welcomePage = (address: string): void => savedPages?.welcome(address);

export async function openSavedPages(first: AppState): Promise<OpenedPages> {
  const pages = createSavedPages(first, {
    ask: (action, fields) =>
      askServer(action, fields, t('Die gespeicherten Webseiten sind momentan nicht erreichbar.')),
    async readCopy(owner) {
      const reply = await request('saved-copy', owner);
      return reply.ok ? reply.copy : '';
    },
    keepCopy: async (owner, copy) => (await request('keep-saved-copy', { owner, copy })).ok,
    full: () => toast(t('Deine Webseitenliste ist voll. Bitte entferne zuerst einige Webseiten.'), { tone: 'bad' }),
    sidebarFavorites: favourites.sidebarFavorites,
    announce,
    leavePage: (id) => void request('remove-page', id).catch(() => {}),
  });
  savedPages = pages;
  let asked = Date.now();
  function catchUp(): void {
    if (Math.abs(Date.now() - asked) < CURRENT) return;
    asked = Date.now();
    void pages.catchUp();
    favourites.lookAgain();
  }
  const take = (state: AppState) => {
    favourites.update(state);
    pages.update(state);
  };
  take(appState() ?? first);
  onState(take);
  onConnected(catchUp);
  setInterval(catchUp, UNATTENDED);
  window.addEventListener('focus', catchUp);
  window.addEventListener('tivora-sidebar-favorites', pages.refresh);
  window.addEventListener('tivora-favorites-changed', ({ detail }) => {
    favourites.changed(detail);
    const { owner, favorite, value } = detail;
    if (owner === undefined || owner === ownerOfFavourites(appState())) pages.favoriteChanged(favorite, value);
  });
  hearOtherWindows();
  await pages.ready();
  return { pages, favourites };
}
