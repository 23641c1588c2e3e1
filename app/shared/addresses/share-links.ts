// Which links may be shared or opened outside the app, and the text that goes to the clipboard.

import { UserError } from '../user-error.ts';
import { LONGEST_ADDRESS } from './address-text.ts';
import { challengeTarget, normalizePublicChallengeURL } from './public-challenge-url.ts';
import { type Role, SHARE_ICONS, SHARE_INTENTS } from './share-intents.ts';
import { parseTarget } from './share-target.ts';
import { sharedPaths } from './shared-paths.ts';
import { createClassifier } from './url-classifier.ts';
import { policy } from './url-privacy.ts';
import { canonicalize } from './urls.ts';

const LONGEST_CAPTION = 512;

function safeHttps(raw: unknown): URL | null {
  if (typeof raw !== 'string' || raw.length > LONGEST_ADDRESS || /[\u0000-\u0020\u007f\\]/.test(raw)) return null;
  const url = URL.parse(raw);
  return url && url.protocol === 'https:' && !url.username && !url.password && !url.port ? url : null;
}

/** The whole address, query and fragment included; only its canonical form decides whether it is public. */
export function shareURL(raw: unknown): string | null {
  const url = safeHttps(normalizePublicChallengeURL(raw));
  return url && (parseTarget(url.href) || canonicalize(url.href) !== null) ? url.href : null;
}

const isCaption = (text: unknown): text is string =>
  typeof text === 'string' && text.length <= LONGEST_CAPTION && !/[\u0000-\u001f\u007f]/.test(text);

/** A caption, a blank and a link. */
function isCombined(text: string): boolean {
  const blank = text.lastIndexOf(' ');
  return (
    text.length <= LONGEST_ADDRESS &&
    shareURL(text.slice(blank + 1)) !== null &&
    isCaption(text.slice(0, Math.max(0, blank)))
  );
}

const ROLES: Readonly<Record<Role, (value: string) => boolean>> = {
  url: (value) => shareURL(value) !== null,
  caption: isCaption,
  combined: isCombined,
  image: (value) => SHARE_ICONS.includes(value),
};

const { classifyURL: classifyWithKeys } = createClassifier(policy, challengeTarget, false);

/** People send each other links to documents, meetings and invitations: no page for all, but theirs to open. */
const isHandedOver = ({ href, hostname, pathname }: URL): boolean =>
  sharedPaths(hostname)?.test(pathname) || classifyWithKeys(href).allowed;

/** The address that may be opened outside the app: a public page, a share service with a clean message, or such a link. */
export function externalShareURL(raw: unknown): string | null {
  const address = normalizePublicChallengeURL(raw);
  const url = safeHttps(address);
  if (!url) return canonicalize(address) === null ? null : (URL.parse(String(address))?.href ?? null);
  const intent = SHARE_INTENTS[url.hostname + url.pathname];
  if (!intent) return shareURL(address) ?? (isHandedOver(url) ? url.href : null);
  const roles = Object.entries(intent);
  const exact =
    !url.href.includes('#') &&
    url.searchParams.size === roles.length &&
    roles.every(([key, role]) => {
      const value = url.searchParams.get(key);
      return value !== null && ROLES[role](value);
    });
  return exact ? url.href : null;
}

export function clipboardShare(value: unknown): string {
  const {
    url,
    title = '',
    includeTitle,
    ...more
  } = (typeof value === 'object' && value ? value : {}) as {
    url?: unknown;
    title?: unknown;
    includeTitle?: unknown;
  };
  if (Array.isArray(value) || Object.keys(more).length > 0 || typeof includeTitle !== 'boolean') {
    throw new UserError('Ungültiger Teilen-Text.');
  }
  const link = shareURL(url);
  if (link === null || !isCaption(title)) {
    throw new UserError('Bitte einen gültigen öffentlichen oder geschützten Tivora-Teilen-Link verwenden.');
  }
  return includeTitle && title ? `${title} ${link}` : link;
}
