// Where the account page lies: beside the chat server, or on the product's own host for those who use the official one.
import { MAKER_BARE_HOST, MAKER_HOST, PRODUCT_HOST } from '../../shared/build-settings.ts';
import { CHOSEN } from '../../shared/site-pages.ts';
import type { Language } from '../../shared/texts/language.ts';
import { UserError } from '../../shared/user-error.ts';

const PRODUCT = `https://${PRODUCT_HOST}/`;
const OFFICIAL: readonly string[] = [PRODUCT_HOST, `www.${PRODUCT_HOST}`, MAKER_BARE_HOST, MAKER_HOST];

interface Place {
  readonly address: string;
  /** The page is on the product's own host alone, there only if the server is official, or always beside the server. */
  readonly on: 'product' | 'either' | 'server';
}

const PLACES: Readonly<Record<string, Place>> = {
  register: { address: 'konto.html?mode=register', on: 'either' },
  reset: { address: 'konto.html?mode=reset', on: 'server' },
  passkey: { address: 'konto.html?mode=passkey', on: 'product' },
  'passkey-manage': { address: 'konto.html#account-passkeys', on: 'product' },
  security: { address: 'konto.html?mode=manage#account-security', on: 'either' },
  'email-settings': { address: 'konto.html?mode=manage#account-email-settings', on: 'either' },
};
const LOGIN: Place = { address: 'konto.html', on: 'server' };

function isOfficial(address: string): boolean {
  const url = URL.parse(address);
  return url?.protocol === 'https:' && !url.port && !url.username && !url.password && OFFICIAL.includes(url.hostname);
}

/** Unknown modes lead to the sign-in. */
export function accountBrowserUrl(serverUrl: string, mode = 'login'): string {
  const { address, on } = Object.hasOwn(PLACES, mode) ? (PLACES[mode] ?? LOGIN) : LOGIN;
  const official = isOfficial(serverUrl);
  if (on === 'product' && !official) {
    throw new UserError('Für Passkeys bitte den offiziellen Tivora-Server verwenden.');
  }
  return new URL(address, on !== 'server' && official ? PRODUCT : serverUrl).href;
}

/**
 * The account page has one address for all languages, and the browser may speak another one than the app: so the address
 * names it. Every other address stays.
 */
export function addressIn(language: Language, address: string, serverUrl: string): string {
  const url = URL.parse(address);
  const isOurs = isOfficial(address) || url?.host === URL.parse(serverUrl)?.host;
  if (!url?.pathname.endsWith('/konto.html') || !isOurs) return address;
  url.searchParams.set(CHOSEN, language);
  return url.href;
}
