// The Control Room on the web, where its page asks the server by itself. The app has a window of its own for it, and some
// of its pages are there alone.
import { MAKER_HOST, PRODUCT_HOST } from '../build-settings.ts';
import { isServerId } from '../server-ids.ts';

export const CONSOLE_HOSTS: readonly string[] = [PRODUCT_HOST, MAKER_HOST];
/** Where the page lies on each of these hosts. */
export const CONSOLE_PLACES = ['/control-room/', '/review.php/control/desktop/ui/'] as const;
/** An address to remember: it leads the owner to the review, in the console. */
export const REVIEW = '/review.php';
/** Where each state of the web pages is looked at. What runs there is kept apart from all else. */
export const PREVIEWS = '/review.php/c/';
/** Where people sign in before they open the console on the web. */
export const CONSOLE_SIGN_IN = '/control-login.html';

/** Operators see what strangers wrote: their page reaches nobody. In the app, it asks by its bridge alone. */
export const ADMIN_POLICY =
  "default-src 'none'; script-src 'self'; style-src 'self' 'unsafe-inline'; font-src 'self'; img-src 'self' data:; base-uri 'none'; form-action 'none'";
/** On the web, the page also asks the host that it came from, and shows its previews. */
export const SERVED_POLICY = `${ADMIN_POLICY}; connect-src 'self'; media-src 'self'; frame-src 'self'; frame-ancestors 'none'`;

const PROTECTED = ['feature-center', 'ai', 'storage', 'stores', 'content', 'archive', 'downloads'] as const;
export type ProtectedPage = (typeof PROTECTED)[number] | 'development' | 'security';

/** The page of the protected console that somebody names. Any other name leads to the one about development. */
export const protectedPage = (wanted: unknown): ProtectedPage =>
  PROTECTED.find((page) => page === wanted) ?? 'development';

/** Where everybody finds an account's profile. */
export const profileLink = (id: unknown): string | undefined =>
  isServerId(id) ? `https://${PRODUCT_HOST}/public-share.php?type=user&id=${id}` : undefined;

/** A conversation in the program that works on the project; nothing else may be opened for it. */
export const isProjectChat = (address: unknown): address is string =>
  typeof address === 'string' && /^codex:\/\/threads\/[0-9a-f-]{36}$/.test(address);
