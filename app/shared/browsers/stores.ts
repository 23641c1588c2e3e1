// The browsers that Tivora knows, and where their stores have its extension.
import stores from './browser-stores.json' with { type: 'json' };

export const names = {
  chrome: 'Google Chrome',
  brave: 'Brave',
  edge: 'Microsoft Edge',
  firefox: 'Mozilla Firefox',
} as const;
export type BrowserId = keyof typeof names;

export type Catalog = Readonly<Record<string, unknown>>;
/** The catalogue with which this app was shipped. */
export const shipped: Catalog = stores;

const CHROME = 'https://chromewebstore.google.com/detail/';
const EDGE = 'https://microsoftedge.microsoft.com/addons/detail/';
const FIREFOX = /^https:\/\/addons\.mozilla\.org\/(?:[a-z-]+\/)?firefox\/addon\/[a-z0-9_-]+\/?$/;

export const isKnown = (id: string): id is BrowserId => Object.hasOwn(names, id);
const isStoreId = (value: unknown) => typeof value === 'string' && /^[a-p]{32}$/.test(value);

/** Which store's fields of the catalogue count for the browser. */
export function channelOf(id: BrowserId, catalog: Catalog): 'chrome' | 'edge' | 'firefox' {
  if (id === 'firefox') return id;
  return id === 'edge' && catalog.edgePublished === true ? id : 'chrome';
}

/** The extension's page in the store of the browser, once it is published there. */
export function storeUrl(id: string, catalog: Catalog = shipped): string | undefined {
  if (catalog.schema !== 1 || !isKnown(id)) return undefined;
  const { firefoxListingUrl: listing, edgeExtensionId, chromeExtensionId } = catalog;
  if (id === 'firefox') return typeof listing === 'string' && FIREFOX.test(listing) ? listing : undefined;
  if (channelOf(id, catalog) === 'edge' && isStoreId(edgeExtensionId)) return `${EDGE}${edgeExtensionId}`;
  return catalog.chromePublished === true && isStoreId(chromeExtensionId) ? `${CHROME}${chromeExtensionId}` : undefined;
}
