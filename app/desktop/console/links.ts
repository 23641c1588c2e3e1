// Where links of the Control Room lead when its windows don't show it themselves. All others lead nowhere.
import { parseTarget } from '../../shared/addresses/share-target.ts';
import { names, storeUrl } from '../../shared/browsers/stores.ts';
import { AI_LINKS } from '../../shared/console/ai-links.ts';
import { DASHBOARDS } from '../../shared/console/payment-dashboards.ts';
import { CONSOLE_HOSTS, CONSOLE_PLACES, CONSOLE_SIGN_IN, isProjectChat, REVIEW } from '../../shared/console/served.ts';

const STORES = Object.keys(names).flatMap((browser) => storeUrl(browser) ?? []);
const OUTSIDE: readonly string[] = [...Object.values(DASHBOARDS), ...Object.values(AI_LINKS), ...STORES];
/** The same console on the web, and the ways into it. */
const PAGES: readonly string[] = [...CONSOLE_PLACES, CONSOLE_SIGN_IN, REVIEW, '/konto.html'];

export interface LinkParts {
  openProfile(id: string): void;
  /** Lets the system open the address: in the user's own browser, or in the program that it belongs to. */
  openExternal(address: string): void;
}

export function createConsoleLinks({ openProfile, openExternal }: LinkParts): (address: string) => void {
  return (address) => {
    const target = parseTarget(address);
    if (target?.type === 'public-share' && target.kind === 'user') return openProfile(target.id);
    if (isProjectChat(address)) return openExternal(address);
    const url = URL.parse(address);
    const isOurs = url?.protocol === 'https:' && CONSOLE_HOSTS.includes(url.host) && !url.username && !url.password;
    if ((isOurs && PAGES.includes(url.pathname)) || (url && OUTSIDE.includes(url.href))) openExternal(url.href);
  };
}
