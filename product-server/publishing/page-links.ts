// What a page or a style sheet names: what it loads, and where its links lead. Addresses are whole, as its reader's browser
// makes them.
import { PRODUCT_HOST } from '../../app/shared/build-settings.ts';

const TAGS = /<(?:script|link|img|iframe|source|video|audio|embed)\b([^>]*)>/g;
const ADDRESS = /\s(?:src|href)="([^"]+)"/;
/** These links name other pages for search engines. */
const NAMED = /\srel="(?:canonical|alternate)"/;
const DRAWS = /(?:url\(\s*|@import\s+)["']?([^"')]+)["']?/g;
const LINKS = /<a\b[^>]*?\shref="([^"]+)"/g;

const wholeIn = (file: string, addresses: readonly (string | undefined)[]): URL[] =>
  addresses.flatMap((address) => (address && URL.parse(address, `https://${PRODUCT_HOST}/${file}`)) || []);

const isOurs = ({ protocol, host }: URL) => protocol === 'https:' && host === PRODUCT_HOST;
const isOthers = (url: URL) => /^https?:$/.test(url.protocol) && !isOurs(url);
const pathOf = ({ pathname }: URL) => pathname.slice(1);

function loads(file: string, text: string): URL[] {
  if (file.endsWith('.css'))
    return wholeIn(
      file,
      [...text.matchAll(DRAWS)].map(([, address]) => address),
    );
  const tags = [...text.matchAll(TAGS)].map(([, rest = '']) =>
    NAMED.test(rest) ? undefined : ADDRESS.exec(rest)?.[1],
  );
  return wholeIn(file, tags);
}

/** Gives the paths of what a file loads from us. What the text itself holds is no file. */
export const loadedBy = (file: string, text: string): string[] => loads(file, text).filter(isOurs).map(pathOf);
export const loadedElsewhere = (file: string, text: string): string[] =>
  loads(file, text)
    .filter(isOthers)
    .map(({ href }) => href);

/**
 * Gives the links that stay with us: a path, and the part of that page. Addresses that the server fills in are known
 * only then.
 */
export const linksIn = (file: string, text: string): { readonly path: string; readonly part: string }[] =>
  wholeIn(
    file,
    [...text.matchAll(LINKS)].map(([, address = '']) => (address.includes('{') ? undefined : address)),
  )
    .filter(isOurs)
    .map((url) => ({ path: pathOf(url), part: url.hash.slice(1) }));
