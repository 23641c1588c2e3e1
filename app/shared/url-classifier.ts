// Judges an address from itself alone. A refused one comes back as its site's public home or as nothing.
import { hostMatches, isDottedIPv4, isPublicHost, withoutWww } from './hosts.ts';
import { challengeTarget } from './public-challenge-url.ts';

export type PrivacyReason =
  | 'invalid-url'
  | 'unsupported-url'
  | 'non-public-host'
  | 'sensitive-host'
  | 'encoded-private-data'
  | 'private-path'
  | 'private-parameter'
  | 'private-identifier'
  | 'private-destination'
  | 'public';

export type UrlPrivacyDecision =
  | { readonly allowed: true; readonly reason: 'public'; readonly url: string; readonly publicHome: string }
  | {
      readonly allowed: false;
      readonly reason: Exclude<PrivacyReason, 'public'>;
      /** Both are the site's public home, or both nothing. */
      readonly url: string | null;
      readonly publicHome: string | null;
    };

export interface Policy {
  readonly blockedHostSuffixes: readonly string[];
  readonly blockedHostPatterns: readonly string[];
  readonly authenticationHostLabels: readonly string[];
  readonly publicHomes: Readonly<Record<string, string>>;
  readonly privatePathPatterns: readonly string[];
  readonly sensitiveKeys: readonly string[];
  readonly redirectQueryKeys: readonly string[];
  readonly sensitiveValuePatterns: readonly string[];
  readonly dropQueryKeys: readonly string[];
  readonly compoundPublicSuffixes: readonly string[];
}

const LONGEST = 8192;
/** How many destinations inside destinations are looked at; one more is private unseen. */
const DEEPEST = 3;
const UNUSABLE = /[\u0000-\u0020\u007f\\]/;
const HIDDEN_DATA = /[\u0000-\u001f\u007f\\]/;

/**
 * One expression that finds any of the patterns. Where one begins with up to so many characters of a kind,
 * a single one finds it as well, and many times faster.
 */
export function anyOf(patterns: readonly string[]): RegExp {
  const short = patterns.map((pattern) => pattern.replace(/^(\[[^\]]+\])\{1,\d+\}/, '$1'));
  return new RegExp(short.map((pattern) => `(?:${pattern})`).join('|'), 'i');
}
const cleanKey = (key: string) => key.toLowerCase().replace(/[.[\]-]/g, '_');
const withoutUnderscores = (key: string) => key.replaceAll('_', '');

/**
 * Undoes up to three layers of percent-encoding. Throws when a text is encoded deeper or wrongly:
 * what can't be read can't be judged.
 */
function decoded(text: string): string {
  let current = text;
  for (let pass = 0; pass < 3; pass++) {
    if (!current.includes('%') && !current.includes('+')) return current;
    const next = decodeURIComponent(current.replaceAll('+', ' '));
    if (next === current) return current;
    current = next;
  }
  if (/%[0-9a-f]{2}/i.test(current)) throw new URIError('Encoded too deeply');
  return current;
}

export interface Classifier {
  /** Never fails: what can't be parsed is a decision too. */
  classifyURL(raw: unknown): UrlPrivacyDecision;
  /** The home of a lower-case host name without a trailing dot. */
  publicHome(host: string): string;
}

/** `project` rewrites recognised addresses before they are judged. The browser extension does without it. */
export function createClassifier(
  rules: Policy,
  project: (raw: string, url: URL) => string | undefined = challengeTarget,
): Classifier {
  const blockedHosts = new Set(rules.blockedHostSuffixes);
  const blockedHost = anyOf(rules.blockedHostPatterns);
  const authenticationLabels = new Set(rules.authenticationHostLabels);
  const privatePath = anyOf(rules.privatePathPatterns);
  const sensitiveValue = anyOf(rules.sensitiveValuePatterns);
  const sensitiveKeys = new Set(rules.sensitiveKeys.map((key) => withoutUnderscores(cleanKey(key))));
  const redirectKeys = new Set(rules.redirectQueryKeys);
  const dropKeys = new Set(rules.dropQueryKeys);
  const compoundSuffixes = new Set(rules.compoundPublicSuffixes);
  const homes = Object.entries(rules.publicHomes);

  const siteLabels = (labels: readonly string[]) => (compoundSuffixes.has(labels.slice(-2).join('.')) ? 3 : 2);

  function publicHome(host: string): string {
    if (isDottedIPv4(host)) return `https://${host}/`;
    for (const [suffix, home] of homes) if (hostMatches(host, suffix)) return home;
    const labels = withoutWww(host).split('.');
    return `https://${labels.slice(-siteLabels(labels)).join('.')}/`;
  }

  function isSensitiveHost(host: string): boolean {
    if (blockedHost.test(host)) return true;
    for (let start = 0; start >= 0; start = host.indexOf('.', start) + 1 || -1) {
      if (blockedHosts.has(host.slice(start))) return true;
    }
    const labels = host.split('.');
    const own = labels.slice(0, -siteLabels(labels));
    return own.some((label) => label.split('-').some((part) => authenticationLabels.has(part)));
  }

  /** Tabs come in snapshots of hundreds from few hosts. */
  const known = new Map<string, { readonly home: string; readonly sensitive: boolean }>();
  function factsOf(host: string) {
    let facts = known.get(host);
    if (!facts) {
      facts = { home: publicHome(host), sensitive: isSensitiveHost(host) };
      if (known.size >= 500) known.clear();
      known.set(host, facts);
    }
    return facts;
  }

  function parameterProblem(key: string, rawValue: string, url: URL, depth: number) {
    const name = cleanKey(decoded(key));
    const value = decoded(rawValue);
    if (sensitiveKeys.has(withoutUnderscores(name))) return 'private-parameter';
    if (sensitiveValue.test(value)) return 'private-identifier';
    let destination: string | undefined;
    if (/^https?:/i.test(value)) destination = value;
    else if (redirectKeys.has(name) && /^[/#]/.test(value))
      destination = URL.parse(value, `${url.origin}/`)?.href ?? '';
    if (destination === undefined) return undefined;
    return depth < DEEPEST && classify(destination, depth + 1).allowed ? undefined : 'private-destination';
  }

  /** What makes a public host's address private, or nothing. Throws when it can't be read. */
  function privateReason(url: URL, depth: number) {
    const path = decoded(url.pathname).toLowerCase();
    const query = decoded(url.search);
    const fragment = decoded(url.hash);
    if (HIDDEN_DATA.test(path) || HIDDEN_DATA.test(query) || HIDDEN_DATA.test(fragment)) return 'encoded-private-data';
    if (privatePath.test(path)) return 'private-path';
    if (fragment && privatePath.test(fragment.replace(/^#!/, '').replace(/^#/, ''))) return 'private-path';
    if (url.search) {
      for (const [key, value] of url.searchParams) {
        const problem = parameterProblem(key, value, url, depth);
        if (problem) return problem;
      }
    }
    if (fragment) {
      for (const [key, value] of new URLSearchParams(fragment.slice(1))) {
        const problem = parameterProblem(key, value, url, depth);
        if (problem) return problem;
      }
    }
    return sensitiveValue.test(path) || (fragment && sensitiveValue.test(fragment)) ? 'private-identifier' : undefined;
  }

  /** Takes tracking keys out. A query without any stays byte for byte as it is. */
  function dropTracking(url: URL): void {
    if (!url.search) return;
    const drop = new Set<string>();
    for (const key of url.searchParams.keys()) {
      const name = key.toLowerCase();
      if (dropKeys.has(name) || name.startsWith('utm_')) drop.add(key);
    }
    for (const key of drop) url.searchParams.delete(key);
  }

  const refuse = (reason: Exclude<PrivacyReason, 'public'>, home: string | null = null): UrlPrivacyDecision => ({
    allowed: false,
    reason,
    url: home,
    publicHome: home,
  });

  function classify(raw: unknown, depth: number): UrlPrivacyDecision {
    if (typeof raw !== 'string' || raw.length > LONGEST || UNUSABLE.test(raw)) return refuse('invalid-url');
    const parsed = URL.parse(raw);
    if (!parsed) return refuse('invalid-url');
    const target = project(raw, parsed);
    const url = target === undefined ? parsed : new URL(target);
    if (!/^https?:$/.test(url.protocol) || url.username || url.password) return refuse('unsupported-url');
    const host = url.hostname.replace(/\.$/, '');
    if (!isPublicHost(host)) return refuse('non-public-host');
    const { home, sensitive } = factsOf(host);
    if (sensitive) return refuse('sensitive-host', home);
    try {
      const reason = privateReason(url, depth);
      if (reason) return refuse(reason, home);
    } catch (error) {
      if (error instanceof URIError) return refuse('invalid-url');
      throw error;
    }
    dropTracking(url);
    return { allowed: true, reason: 'public', url: url.href, publicHome: home };
  }

  return { classifyURL: (raw) => classify(raw, 0), publicHome };
}
