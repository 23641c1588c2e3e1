// Two public addresses that carry only transport hints count as the plain root they stand for.
// Imports nothing from the classifier, which applies this before it judges.

/** A news site whose mobile front page is the same place as its front page. */
const NEWS = { mobile: 'm.bild.de', www: 'https://www.bild.de/', bare: 'https://bild.de/' };
/** A forum that sends visitors back with the answer to a browser check in the address. */
const FORUM_HOSTS = ['reddit.com', 'www.reddit.com'];
const CHALLENGE_KEYS = ['solution', 'js_challenge', 'jsc_token', 'jsc_orig_r'];

/** What a recognised address stands for; nothing for all others. */
export type Projection = (raw: string, url: URL) => string | undefined;

const UNUSABLE = /[\u0000-\u0020\u007f\\]/;

const plainRoot = (url: URL) =>
  url.protocol === 'https:' && url.pathname === '/' && !url.username && !url.password && !url.port;

function newsTarget(raw: string, url: URL): string | undefined {
  if (url.hostname !== NEWS.mobile || !plainRoot(url) || url.href.includes('#')) return undefined;
  // The host must stand in the text itself, not come out of some other spelling of it.
  const written = raw.slice(0, 'https://'.length + NEWS.mobile.length + 1).toLowerCase();
  if (!written.startsWith(`https://${NEWS.mobile}`) || !/^$|[/?#]/.test(written.slice(8 + NEWS.mobile.length))) {
    return undefined;
  }
  if (!url.href.includes('?')) return NEWS.www;
  const [hint, ...more] = url.searchParams;
  const known = hint?.[0] === 't_ref' && (hint[1] === NEWS.www || hint[1] === NEWS.bare);
  return known && more.length === 0 ? NEWS.www : undefined;
}

function forumTarget(url: URL): string | undefined {
  if (!FORUM_HOSTS.includes(url.hostname) || !plainRoot(url) || url.href.includes('#')) return undefined;
  const { searchParams } = url;
  const complete =
    searchParams.size === CHALLENGE_KEYS.length &&
    CHALLENGE_KEYS.every((key) => searchParams.has(key)) &&
    searchParams.get('js_challenge') === '1' &&
    searchParams.get('solution') !== '' &&
    searchParams.get('jsc_token') !== '';
  return complete ? `https://${url.hostname}/` : undefined;
}

/** The address that a recognised one stands for; for callers that have parsed it already. */
export function challengeTarget(raw: string, url: URL): string | undefined {
  return newsTarget(raw, url) ?? forumTarget(url);
}

function normalise<Raw>(raw: Raw, target: Projection): Raw | string {
  if (typeof raw !== 'string' || raw.length > 8192 || UNUSABLE.test(raw)) return raw;
  const url = URL.parse(raw);
  return (url && target(raw, url)) ?? raw;
}

export const normalizePublicDesktopURL = <Raw>(raw: Raw): Raw | string => normalise(raw, newsTarget);
export const normalizePublicChallengeURL = <Raw>(raw: Raw): Raw | string => normalise(raw, challengeTarget);
