// The favourites of the account that reads openly: the sidebar shows them, and a browser's tab becomes one.

import { tellFailure } from '../../../page/kit/failure.ts';
import { toast } from '../../../page/kit/toast.ts';
import { live } from '../../../page/live.ts';
import { t } from '../../../page/texts.ts';
import { tryAgain } from '../../../page/try-again.ts';
import type { Favourite } from '../../../shared/addresses/home.ts';
import type { AppState } from '../../../shared/app-state.ts';
import {
  type AccountFavorite,
  comparedAddress,
  favouriteKey,
  isFavouriteKind,
} from '../../../shared/pages/account-favourites.ts';
import type { PagesActions } from '../../../shared/pages/pages-actions.ts';
import { UserError } from '../../../shared/user-error.ts';
import { displayOf } from './list-model.ts';

export interface SidebarFavorite extends AccountFavorite {
  readonly owner: string;
  /** 0 for what was marked last, 1 for what was marked before that; -1 for all from before this page was there. */
  readonly recentRank: number;
}

/** What `tivora-favorites-changed` tells. Without an owner it speaks of the person who is there. */
export interface FavoriteChange {
  readonly owner?: string;
  readonly favorite: AccountFavorite;
  readonly value: boolean;
}

type FavouriteAction = 'favorites' | 'favorite-set';
export interface FavouritesParts {
  state(): AppState | undefined;
  ask<Name extends FavouriteAction>(action: Name, fields: PagesActions[Name]['in']): Promise<PagesActions[Name]['out']>;
  /** Asks until there is an answer. Gives nothing if another press at this favourite has taken its place. */
  pressOnce<Sent>(thing: string, send: () => Promise<Sent>): Promise<Sent | undefined>;
  /** A guest is asked to sign in. */
  requireAccount(): boolean;
  openPage(page: { readonly url: string; readonly title: string }): Promise<unknown>;
  announce(event: 'tivora-sidebar-favorites'): void;
  announceChange(change: FavoriteChange): void;
}

export interface Favourites {
  update(state: AppState): void;
  /** Reads the list anew, because other devices may have marked something. */
  lookAgain(): void;
  changed(change: FavoriteChange): void;
  /** The account's favourites, also for anonymous readers. They are read anew after 15 seconds, or with `force`. */
  read(force?: boolean): Promise<readonly AccountFavorite[]>;
  set(favorite: AccountFavorite, value: boolean): Promise<object>;
  favoriteFromTab(tab: Favourite): Promise<void>;
  /** The very same list while nothing has changed. */
  sidebarFavorites(state: AppState): readonly SidebarFavorite[];
  removeFavorite(favorite: SidebarFavorite | undefined): Promise<object>;
}

const FRESH = 15_000;
const NONE: readonly never[] = [];

/** Names a member and their way of reading; empty without an account. */
export function memberReading(state: AppState | undefined): string {
  if (!state?.account) return '';
  const { account, config, profileKey = '', anonymous } = state;
  return [account.id, config.serverUrl, profileKey, anonymous].join('|');
}

/** Names the member whose favourites the sidebar shows; empty while they read anonymously. */
export const ownerOfFavourites = (state: AppState | undefined): string =>
  state?.anonymous ? '' : memberReading(state);

/** A favourite as the sidebar shows it; undefined for what others may not see. */
function shown(favorite: Partial<AccountFavorite> | null | undefined): AccountFavorite | undefined {
  const { kind, url, title } = favorite ?? {};
  if (!isFavouriteKind(kind) || typeof url !== 'string') return undefined;
  const display = displayOf({ url, title: '' });
  if (display.restricted || !display.fullAddress) return undefined;
  return { kind, url, title: typeof title === 'string' ? title : '' };
}

export function createFavourites(parts: FavouritesParts, now = () => performance.now()): Favourites {
  let owner = '';
  let items: readonly AccountFavorite[] = NONE;
  let recent: readonly string[] = NONE;
  /** Grows with each change: a list that was asked for before it isn't shown. */
  let generation = 0;
  let listed: readonly SidebarFavorite[] = NONE;
  let cache: { readonly key: string; readonly at: number; readonly items: readonly AccountFavorite[] } | undefined;
  /** Grows whenever this page marks something: `read` doesn't give out a list from before that. */
  let epoch = 0;
  let runningRead: { readonly key: string; readonly items: Promise<readonly AccountFavorite[]> } | undefined;

  const current = () => ownerOfFavourites(parts.state());

  function show(next: readonly AccountFavorite[]): void {
    items = next;
    listed = items.map((item) => ({ ...item, owner, recentRank: recent.indexOf(favouriteKey(item)) }));
    parts.announce('tivora-sidebar-favorites');
  }

  const sidebar = live({
    load: () => parts.ask('favorites', {}),
    owner: () => `${current()}|${generation}`,
    draw({ items: all }) {
      retry.stop();
      show(Array.isArray(all) ? all.map(shown).filter((item) => item !== undefined) : []);
    },
    failed: (error) => void retry.after(error),
  });
  const retry = tryAgain(() => favourites.lookAgain());

  function forget(): void {
    cache = undefined;
    runningRead = undefined;
    epoch++;
  }

  async function ask(key: string): Promise<readonly AccountFavorite[]> {
    const own = epoch;
    const { items: all } = await parts.ask('favorites', {});
    if (memberReading(parts.state()) !== key) return [];
    // Something was marked meanwhile: this may be how it was before.
    if (own !== epoch) return favourites.read();
    cache = { key, at: now(), items: all };
    return all;
  }

  const favourites: Favourites = {
    update(state) {
      const next = ownerOfFavourites(state);
      if (next === owner) return;
      owner = next;
      items = listed = recent = NONE;
      generation++;
      if (owner) void sidebar.refresh();
    },

    lookAgain() {
      if (owner) void sidebar.refresh();
    },

    changed({ owner: of, favorite, value }) {
      if (!owner || current() !== owner || (of !== undefined && of !== owner)) return;
      const marked = shown(favorite);
      if (marked && typeof value === 'boolean') {
        const key = favouriteKey(marked);
        const others = items.filter((item) => favouriteKey(item) !== key);
        recent = [...(value ? [key] : []), ...recent.filter((other) => other !== key)];
        generation++;
        show(value ? [marked, ...others] : others);
      }
      void sidebar.refresh();
    },

    async read(force = false) {
      const key = memberReading(parts.state());
      if (!key) return [];
      if (!force && cache?.key === key && now() - cache.at < FRESH) return cache.items;
      if (runningRead?.key !== key) {
        const reading = { key, items: ask(key) };
        runningRead = reading;
        const done = () => {
          if (runningRead === reading) runningRead = undefined;
        };
        reading.items.then(done, done);
      }
      return runningRead.items;
    },

    async set(favorite, value) {
      forget();
      const before = current();
      const { kind, url, title } = favorite;
      const ask = () => parts.ask('favorite-set', { kind, url, title, value });
      const reply = await parts.pressOnce(`favourite ${favouriteKey(favorite)}`, ask);
      // Somebody may have read them meanwhile.
      forget();
      if (reply && current() === before) parts.announceChange({ owner: before, favorite: { kind, url, title }, value });
      return reply ?? {};
    },

    async favoriteFromTab({ url = '', title = '' }) {
      if (!parts.requireAccount()) return;
      try {
        const address = comparedAddress('layer', url);
        const known = await favourites.read(true);
        const key = favouriteKey({ kind: 'layer', url });
        const existed = known.some((favorite) => favouriteKey(favorite) === key);
        await favourites.set({ kind: 'layer', url: address, title }, !existed);
        toast(existed ? t('Favorit entfernt.') : t('Favorit gespeichert.'));
        if (!existed) await parts.openPage({ url: address, title });
      } catch (error) {
        tellFailure(error);
      }
    },

    sidebarFavorites: (state) => (owner && ownerOfFavourites(state) === owner ? listed : NONE),

    async removeFavorite(favorite) {
      if (!owner || favorite?.owner !== owner || current() !== owner) {
        throw UserError.of(t('Der Arbeitsbereich wurde geändert. Bitte den Favoriten erneut öffnen.'));
      }
      const item = items.find(({ kind, url }) => kind === favorite.kind && url === favorite.url);
      if (!item) throw UserError.of(t('Dieser Favorit ist nicht mehr vorhanden.'));
      return favourites.set(item, false);
    },
  };
  return favourites;
}
