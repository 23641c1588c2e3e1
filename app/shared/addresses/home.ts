// Which addresses and favourites mean the product's own home page, in all the forms it has had.
import { MAKER_HOST, PRODUCT_HOST } from '../build-settings.ts';
import { withoutWww } from './hosts.ts';

export interface Favourite {
  readonly id?: string;
  readonly url?: string;
  readonly title?: string;
  /** What was marked, where the favourite says so: the Second Layer, or one of the chats. */
  readonly kind?: string;
}

const url = `https://${PRODUCT_HOST}/`;
const starterId = 'starter-tivora';

function homepage(address: unknown, allowLegacy = false): boolean {
  const parsed = typeof address === 'string' ? URL.parse(address) : null;
  if (!parsed || !/^https?:$/.test(parsed.protocol)) return false;
  if (parsed.username || parsed.password || parsed.port || /[?#]/.test(parsed.href)) return false;
  if (parsed.pathname !== '/' && parsed.pathname !== '/index.html') return false;
  const host = withoutWww(parsed.hostname);
  return host === PRODUCT_HOST || (allowLegacy && host === withoutWww(MAKER_HOST));
}

/** The older address counts only for a favourite that names itself as the product. */
function favoriteAddress(favourite: Favourite): string | undefined {
  const named = /^tivora(?:\s*[·–—-]\s*\S.*)?$/is.test(String(favourite.title ?? '').trim());
  return homepage(favourite.url, favourite.id === starterId || named) ? url : favourite.url;
}

const isHome = (favourite: Favourite) => (favoriteAddress(favourite) === url ? 1 : 0);

/** What the main process uses, and pages find as `TivoraHome`. */
export const home = Object.freeze({
  url,
  starterId,
  homepage,
  favoriteAddress,
  /** Sorts the home page before all else. */
  first: (a: Favourite, b: Favourite): number => isHome(b) - isHome(a),
});
