// Domains that the user keeps out of Tivora: their pages, and those of their subdomains, give no chat.
import { hostMatches, withoutWww } from '../../shared/addresses/hosts.ts';
import { policy, publicHome } from '../../shared/addresses/url-privacy.ts';
import { UserError } from '../../shared/user-error.ts';

const MOST = 200;
/** A host as pages have it. Any other name would be kept, and exclude nothing. */
const HOST = /^[\w-]+(?:\.[\w-]+)+$/;

/** The hosts of a typed list. */
export function excludedHosts(text: string): string[] {
  const entries = text.split(/[\s,]+/).filter(Boolean);
  const hosts = entries.map((entry) => {
    const { hostname = '' } = URL.parse(entry.includes('://') ? entry : `https://${entry}`) ?? {};
    // Some people write "*.arbeit.example", although subdomains are excluded anyway.
    const host = hostname.replace(/^\*?\.|\.$/g, '');
    if (!HOST.test(host)) throw UserError.of(`Ungültige ausgeschlossene Domain: ${entry.slice(0, 60)}`);
    return host;
  });
  const all = [...new Set(hosts)];
  // If the list were cut without a word, the pages of the domains beyond it would get their chats.
  if (all.length > MOST) throw new UserError('Bitte höchstens 200 Domains ausschließen.');
  return all;
}

/** Pages are named without "www.", and a domain copied from the address bar must hold all the same. */
export const isExcluded = (host: string, excluded: readonly string[]): boolean =>
  excluded.some((entry) => hostMatches(host.replace(/\.$/, ''), withoutWww(entry)));

/**
 * A private tab stands for its site's home, and nobody knows any more where it was. On a home that an excluded domain
 * leads to, it may have been there.
 */
export function mayStandForExcluded(home: string, excluded: readonly string[]): boolean {
  const known = Object.keys(policy.publicHomes).filter((host) => isExcluded(host, excluded));
  const homeOf = (host: string) => URL.parse(publicHome(withoutWww(host)))?.hostname ?? '';
  return [...excluded, ...known].some((host) => withoutWww(homeOf(host)) === withoutWww(home));
}
