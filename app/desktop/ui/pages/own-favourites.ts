// The account's favourites, for whatever stands on this page.

import { askServer } from '../ground/ask-server.ts';
import { pressOnce } from '../ground/press-once.ts';
import { requestOrTell } from '../ground/request-or-tell.ts';
import { requireAccount } from '../ground/sign-in-prompt.ts';
import { appState } from '../ground/state.ts';
import { createFavourites, type FavoriteChange } from './favourites.ts';

declare global {
  interface WindowEventMap {
    'tivora-favorites-changed': CustomEvent<FavoriteChange>;
  }
}

export const announceFavourite = (detail: FavoriteChange): void =>
  void window.dispatchEvent(new CustomEvent('tivora-favorites-changed', { detail }));

/** Hears also of changes in the window around this frame, whose list of saved pages can take favourites away. */
export function onFavouriteChange(run: (change: FavoriteChange) => void): void {
  const pageEnd = new AbortController();
  window.addEventListener('pagehide', () => pageEnd.abort(), { once: true });
  for (const place of new Set([window, globalThis.frameElement ? window.parent : window])) {
    place.addEventListener('tivora-favorites-changed', ({ detail }) => run(detail), { signal: pageEnd.signal });
  }
}

/** The list stands in the main window. A chat or a Second Layer in a window of its own has a star, too. */
const betweenWindows = () => new BroadcastChannel('favourites');

export function tellMainWindow(): void {
  const main = betweenWindows();
  window.addEventListener('tivora-favorites-changed', ({ detail }) => main.postMessage(detail));
}
export function hearOtherWindows(): void {
  betweenWindows().onmessage = ({ data }) => announceFavourite(data);
}

export const favourites = createFavourites({
  state: appState,
  ask: askServer,
  pressOnce,
  requireAccount,
  openPage: (page) => requestOrTell('open-page', page),
  announce: (event) => void window.dispatchEvent(new Event(event)),
  announceChange: announceFavourite,
});
