// Where a link of an answer leads: into our own pages, or to what somebody shares in Tivora. Anything else leads nowhere.
import { MAKER_BARE_HOST, MAKER_HOST, PRODUCT_HOST } from '../build-settings.ts';

const SHARE =
  /^\/public-share\.php\?type=(?:(?:layer|rating-website)&id=[0-9a-f]{64}|(?:content|comment|media|rating-content|profile-post)&id=[0-9a-f]{32})$/;
const PAGES =
  'ANLEITUNG|funktionen|mitmachen|downloads|kontakt|konto|datenschutz|impressum|index|demo|einladungen|neuigkeiten|open|roadmap|statistik|unterstuetzen|vision';
const DOCUMENT = new RegExp(`^/(?:${PAGES})(?:\\.(?:en|es|fr))?\\.html(?:#[\\w-]+)?$`);
/** The root, or a preview of pages to come. */
const BASE = /^\/(?:(?:review\.php\/c|app\/preview)\/[a-z0-9][a-z0-9.-]{2,79}\/)?$/;

const MAKER = `https://${MAKER_HOST}`;

export const isSharePath = (path: string): boolean => path.startsWith('/public-share.php');

export interface DocPlace {
  /**
   * The origin of the page that shows the link; nothing for the app's own windows, which have no address on the web.
   */
  readonly origin?: string | undefined;
  /** Where the server says that the documents lie. */
  readonly base?: string | undefined;
}

export function docAddress(path: unknown, { origin, base = '' }: DocPlace = {}): string | null {
  if (typeof path !== 'string') return null;
  if (SHARE.test(path)) return `https://${PRODUCT_HOST}${path}`;
  if (!DOCUMENT.test(path)) return null;
  const proposed = URL.parse(base, origin ?? MAKER);
  const plain = proposed && !proposed.username && !proposed.password && !/[?#]/.test(proposed.href);
  const trusted = origin
    ? proposed?.origin === origin
    : [MAKER_HOST, MAKER_BARE_HOST].some((host) => proposed?.origin === `https://${host}`);
  const root = plain && trusted && BASE.test(proposed.pathname) ? proposed.href : `${origin ?? MAKER}/`;
  return new URL(path.slice(1), root).href;
}

/** Whether an address came of such a link, as the app's windows show it. */
export function isDocAddress(address: string): boolean {
  const url = URL.parse(address);
  if (!url) return false;
  const path = url.pathname.slice(url.pathname.lastIndexOf('/')) + url.search + url.hash;
  return docAddress(path, { base: new URL('./', url).href }) === address;
}
