// What a member marked: a page's Second Layer, its chat, or the chat of its whole site. Kept with the account.
import { withoutWww } from '../addresses/hosts.ts';

export const FAVOURITE_KINDS = ['layer', 'page', 'site'] as const;
export type FavouriteKind = (typeof FAVOURITE_KINDS)[number];

export interface AccountFavorite {
  readonly kind: FavouriteKind;
  readonly url: string;
  readonly title: string;
  /** Empty where the address has no Second Layer. */
  readonly layer?: string;
}

/** The form in which favourites are compared. Empty for what is no web address. */
export function comparedAddress(kind: FavouriteKind, address: string): string {
  const url = URL.parse(address);
  if (!url || !/^https?:$/.test(url.protocol)) return '';
  url.protocol = 'https:';
  url.hostname = withoutWww(url.hostname);
  if (kind === 'site') {
    url.pathname = '/';
    url.search = '';
    url.hash = '';
  }
  return url.href;
}

export const isFavouriteKind = (value: unknown): value is FavouriteKind =>
  FAVOURITE_KINDS.includes(value as FavouriteKind);

export const favouriteKey = ({ kind, url }: Pick<AccountFavorite, 'kind' | 'url'>): string =>
  `${kind}|${comparedAddress(kind, url)}`;
