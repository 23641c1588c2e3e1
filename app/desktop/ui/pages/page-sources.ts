// The favourites and pages that stand behind saved ones, from wherever they are kept.
import { type Favourite, home } from '../../../shared/addresses/home.ts';
import type { BrowserTabRow } from '../../../shared/app-state.ts';
import type { AccountFavorite } from '../../../shared/pages/account-favourites.ts';
import type { SavedPageSource } from '../../../shared/pages/saved-pages.ts';
import { displayOf } from './list-model.ts';
import { savedPagesModel } from './saved-list.ts';

const { url: normal } = savedPagesModel;

export interface Sources {
  readonly localFavorites: readonly Favourite[];
  /** A later record of the same favourite counts. */
  readonly favorites: readonly AccountFavorite[];
  readonly manual: readonly BrowserTabRow[];
}

type Saved = { readonly url?: string; readonly title?: string };

/** A page as others may see it; nothing for one that they may not see. */
function shown(saved: Saved, behind: Partial<SavedPageSource>): SavedPageSource[] {
  const { fullAddress, restricted, name } = displayOf(saved);
  const url = restricted ? '' : normal(fullAddress);
  if (!url) return [];
  const { url: originalUrl = '', title: originalTitle = '' } = saved;
  return [{ url, title: name || originalTitle, originalUrl, originalTitle, ...behind }];
}

/** Two ways to write one address are one saved page, though two favourites. */
export const savedKey = ({ kind, url }: AccountFavorite): string => `${kind}|${normal(url)}`;

export function sourcesOf({ localFavorites, favorites, manual }: Sources): SavedPageSource[] {
  const known = new Map(favorites.map((favorite) => [savedKey(favorite), favorite]));
  return [
    ...localFavorites.flatMap(({ id = '', ...saved }) => shown(saved, { id, localFavorites: [id] })),
    ...[...known.values()].flatMap((favorite) => shown(favorite, { favorites: [favorite] })),
    ...manual.flatMap((tab) => shown(tab, { manual: true, manualIds: [String(tab.id)] })),
  ];
}

/** The addresses under which a saved page may have been removed. */
export const addressesOf = (saved: Saved): string[] =>
  [displayOf(saved).fullAddress, home.favoriteAddress(saved)].map(normal).filter(Boolean);
