// How pages of ours are signed in, in people's own browsers: by a cookie that no script can read. Whatever they do then
// has to carry a word that only our own pages know, for browsers send cookies along whoever asks.
import { createHmac, timingSafeEqual } from 'node:crypto';
import { SIGN_IN_CHANGED } from '../app/shared/account/sign-in-changed.ts';
import { type Ground, Refused, type Request } from './endpoint.ts';
import { operatingOf } from './operating.ts';

const COOKIE = '__Host-tivora';
/** The attributes of every cookie of ours. */
export const COOKIE_RULES = 'Path=/; Secure; HttpOnly; SameSite=Strict';
/** In seconds. */
const DAY = 86_400;

export const isPage = ({ headers }: Pick<Request, 'headers'>): boolean => headers['x-tivora-browser'] === '1';

export const cookieToken = ({ headers }: Pick<Request, 'headers'>): string =>
  new RegExp(`(?:^|; )${COOKIE}=([0-9a-f]{64})(?:;|$)`).exec(headers.cookie ?? '')?.[1] ?? '';

/** The token of an app's request, or of a page's. */
export const tokenOf = (request: Pick<Request, 'headers'>): string =>
  request.headers.authorization?.replace(/^Bearer /, '') || cookieToken(request);

/** Refuses whatever pages of others want: they have no business here. Apps tell no origin. */
export function refuseForeignOrigin({ headers, host }: Pick<Request, 'headers' | 'host'>): void {
  const { origin } = headers;
  if (origin !== undefined && origin !== `https://${host}`) throw new Refused('Ungültige Anfrage.', 403);
}

/** The token that only our own pages know. */
export const csrfTokenOf = (token: string) => createHmac('sha256', token).update('csrf').digest('hex');

/** Somebody who guesses doesn't learn from the time how much of it was right. */
export function isSame(given: string | undefined, expected: string): boolean {
  const [a, b] = [Buffer.from(given ?? ''), Buffer.from(expected)];
  return a.length === b.length && timingSafeEqual(a, b);
}

export function refuseForged({ headers }: Pick<Request, 'headers'>, token: string, header = 'X-Tivora-CSRF'): void {
  if (!isSame(headers[header.toLowerCase()], csrfTokenOf(token))) throw new Refused(SIGN_IN_CHANGED, 403);
}

const cookie = (value: string, seconds: number): Readonly<Record<string, string>> => ({
  'Set-Cookie': `${COOKIE}=${value}; Max-Age=${seconds}; ${COOKIE_RULES}`,
});

/** Kept as long as owners set it in the console. */
export const signInCookie = (token: string, settings: Ground['settings']): Readonly<Record<string, string>> =>
  cookie(token, operatingOf(settings).now().values.cookieDays * DAY);

/** Turns an app's answer into one for a page, which gets the cookie in place of a token. */
export function forPage(
  out: object & { readonly token?: unknown },
  action: string,
  before: string,
  { memberOf, settings }: Pick<Ground, 'memberOf' | 'settings'>,
): { readonly out: object; readonly headers: Readonly<Record<string, string>> } {
  const { token, ...told } = out;
  if (typeof token === 'string') return { out: told, headers: signInCookie(token, settings) };
  // The cookie lives on as long as it is used.
  if (action === 'me') return { out: { ...told, csrf: csrfTokenOf(before) }, headers: signInCookie(before, settings) };
  return { out: told, headers: before && !memberOf(before) ? cookie('', 0) : {} };
}
