// The account's favourites, for whatever stands on this page.
import { requireAccount } from '../account/sign-in-prompt.ts';
import { askLayers } from '../layers/ask-layers.ts';
import { requestOrTell } from '../request-or-tell.ts';
import { appState } from '../state.ts';
import { createFavourites, type FavoriteChange } from './favourites.ts';

declare global {
  interface WindowEventMap {
    'tivora-favorites-changed': CustomEvent<FavoriteChange>;
  }
}

export const announceFavourite = (detail: FavoriteChange): void =>
  void window.dispatchEvent(new CustomEvent('tivora-favorites-changed', { detail }));

export const favourites = createFavourites({
  state: appState,
  ask: askLayers,
  requireAccount,
  openPage: (page) => requestOrTell('open-page', page),
  announce: (event) => void window.dispatchEvent(new Event(event)),
  announceChange: announceFavourite,
});
