// The display of addresses in our pages: a private one shows as its site's home, never as itself.
import { normalizePublicChallengeURL } from './public-challenge-url.ts';
import { isPublicCommunityHome } from './public-tab-context.ts';
import { addressLimit, clip, format as plain, type SiteDisplay } from './site-display.ts';
import { classifyURL } from './url-privacy.ts';

export interface PageDisplay extends SiteDisplay {
  /** Nothing public happens at this address. */
  readonly restricted: boolean;
}

export function format(raw: unknown, title: unknown = ''): PageDisplay {
  const decision = classifyURL(raw);
  const shown = decision.allowed ? plain(decision.url, title) : plain(decision.publicHome);
  return { ...shown, restricted: !decision.allowed && !isPublicCommunityHome(raw) };
}

/** What pages find as `TivoraSitePresentation`. */
export const sitePresentation = Object.freeze({ format, clip, addressLimit, normalizePublicChallengeURL });
