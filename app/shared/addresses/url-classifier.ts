// Judges an address from itself alone. A refused one comes back as its site's public home or as nothing.

import { remember } from '../remember.ts';
import { anyOf, decoded, dropTraces, LONGEST_ADDRESS, pairsOf } from './address-text.ts';
import { hostMatches, isDottedIPv4, isOwnDoor, isPublicHost, withoutWww } from './hosts.ts';
import { challengeTarget, type Projection } from './public-challenge-url.ts';
import { holdsKey, isForOne, namesSecret } from './secret-parts.ts';
import { sharedPaths } from './shared-paths.ts';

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

/** How many destinations inside destinations are looked at; one more is private unseen. */
const DEEPEST = 3;
const UNUSABLE = /[\u0000-\u0020\u007f\\]/;
const HIDDEN_DATA = /[\u0000-\u001f\u007f\\]/;

const cleanKey = (key: string) => key.toLowerCase().replace(/[.[\]-]/g, '_');
const withoutUnderscores = (key: string) => key.replaceAll('_', '');

export interface Classifier {
  /** Never fails: what can't be parsed is a decision too. */
  classifyURL(raw: unknown): UrlPrivacyDecision;
  /** The home of a lower-case host name without a trailing dot. */
  publicHome(host: string): string;
}

/**
 * `project` rewrites recognised addresses before they are judged. The browser extension does without it.
 * `guardsKeys`: an address that opens something for whoever has it is private, too, and not only what the policy names.
 */
export function createClassifier(rules: Policy, project: Projection = challengeTarget, guardsKeys = true): Classifier {
  const blockedHosts = new Set(rules.blockedHostSuffixes);
  const blockedHost = anyOf(rules.blockedHostPatterns);
  const authentication = new RegExp(`(?:^|[.-])(?:${rules.authenticationHostLabels.join('|')})[.-]`);
  const privatePath = anyOf(rules.privatePathPatterns);
  const sensitiveValue = anyOf(rules.sensitiveValuePatterns);
  const sensitiveKeys = new Set(rules.sensitiveKeys.map((key) => withoutUnderscores(cleanKey(key))));
  const redirectKeys = new Set(rules.redirectQueryKeys);
  const dropKeys = new Set(rules.dropQueryKeys);
  const compoundSuffixes = new Set(rules.compoundPublicSuffixes);
  const homes = Object.entries(rules.publicHomes);
  /** A home is its own home: what stands for a private tab must stay the same when it is cleaned again. */
  const homesOfHomes = new Map(homes.map(([, home]) => [new URL(home).hostname, home]));

  /** Where the last two labels of a host begin, or the last three below a registry suffix of two. */
  function siteStart(host: string): number {
    const second = host.lastIndexOf('.', host.lastIndexOf('.') - 1);
    const compound = second > 0 && compoundSuffixes.has(host.slice(second + 1));
    return (compound ? host.lastIndexOf('.', second - 1) : second) + 1;
  }

  function publicHome(host: string): string {
    if (isDottedIPv4(host)) return `https://${host}/`;
    for (const [suffix, home] of homes) if (hostMatches(host, suffix)) return home;
    const known = homesOfHomes.get(host);
    if (known !== undefined) return known;
    const name = withoutWww(host);
    return `https://${name.slice(siteStart(name))}/`;
  }

  function isSensitiveHost(host: string): boolean {
    if (blockedHost.test(host) || authentication.test(host.slice(0, siteStart(host)))) return true;
    for (let start = 0; start >= 0; start = host.indexOf('.', start) + 1 || -1) {
      if (blockedHosts.has(host.slice(start))) return true;
    }
    return false;
  }

  const aboutHost = remember((host: string) => ({
    home: publicHome(host),
    sensitive: isSensitiveHost(host),
    shared: sharedPaths(host),
  }));

  const aboutKey = remember((key: string) => {
    const name = cleanKey(decoded(key, true));
    const written = key.toLowerCase();
    const joined = withoutUnderscores(name);
    return {
      sensitive: sensitiveKeys.has(joined) || (guardsKeys && namesSecret(joined)),
      redirects: redirectKeys.has(name),
      tracks: dropKeys.has(written) || written.startsWith('utm_'),
    };
  });

  function parameterProblem(key: string, rawValue: string, url: URL, depth: number) {
    const { sensitive, redirects } = aboutKey(key);
    const value = decoded(rawValue, true);
    if (sensitive) return 'private-parameter';
    if (sensitiveValue.test(value)) return 'private-identifier';
    let destination: string | undefined;
    if (/^https?:/i.test(value)) destination = value;
    else if (redirects && /^[/#]/.test(value)) destination = URL.parse(value, `${url.origin}/`)?.href ?? '';
    if (destination === undefined) return undefined;
    return depth < DEEPEST && classify(destination, depth + 1).allowed ? undefined : 'private-destination';
  }

  /** What makes a public host's address private, or nothing. Throws when it can't be read. */
  function privateReason(url: URL, query: ReturnType<typeof pairsOf>, shared: RegExp | undefined, depth: number) {
    const decodedPath = decoded(url.pathname);
    const path = decodedPath.toLowerCase();
    const fragment = decoded(url.hash);
    // A parsed address has such characters only in encoded form.
    if (url.href.includes('%') && HIDDEN_DATA.test(path + decoded(url.search) + fragment)) {
      return 'encoded-private-data';
    }
    const isKey = guardsKeys && (shared?.test(decodedPath) || isForOne(decodedPath, query));
    if (privatePath.test(path) || isKey) return 'private-path';
    if (fragment && privatePath.test(fragment.replace(/^#!/, '').replace(/^#/, ''))) return 'private-path';
    // Pages that route by their fragment give it a query of its own: "#/done?token=…".
    const inFragment = fragment && pairsOf(fragment.slice(1).replace(/^([^?&=]*)\?/, '$1&'));
    for (const pairs of [query, inFragment || []]) {
      for (const [key, value] of pairs) {
        const problem = parameterProblem(key, value, url, depth);
        if (problem) return problem;
      }
    }
    const identifies =
      sensitiveValue.test(path) || (fragment && (sensitiveValue.test(fragment) || (guardsKeys && holdsKey(fragment))));
    return identifies ? 'private-identifier' : undefined;
  }

  const refuse = (reason: Exclude<PrivacyReason, 'public'>, home: string | null = null): UrlPrivacyDecision => ({
    allowed: false,
    reason,
    url: home,
    publicHome: home,
  });

  function classify(raw: unknown, depth: number): UrlPrivacyDecision {
    if (typeof raw !== 'string' || raw.length > LONGEST_ADDRESS || UNUSABLE.test(raw)) return refuse('invalid-url');
    const parsed = URL.parse(raw);
    if (!parsed) return refuse('invalid-url');
    const target = project(raw, parsed);
    const url = target === undefined ? parsed : new URL(target);
    // What a search has marked is no part of the page, and its words are nobody else's business.
    if (url.hash.includes(':~:')) dropTraces(url);
    if (!/^https?:$/.test(url.protocol) || url.username || url.password) return refuse('unsupported-url');
    const host = url.hostname.replace(/\.$/, '');
    if (!isPublicHost(host) && (guardsKeys || !isOwnDoor(host))) return refuse('non-public-host');
    const { home, sensitive, shared } = aboutHost(host);
    if (sensitive) return refuse('sensitive-host', home);
    const query = pairsOf(url.search.slice(1));
    try {
      const reason = privateReason(url, query, shared, depth);
      if (reason) return refuse(reason, home);
    } catch (error) {
      if (error instanceof URIError) return refuse('invalid-url');
      throw error;
    }
    // A query without tracking keys stays byte for byte as it is.
    if (query.some(([key]) => aboutKey(key).tracks)) {
      url.search = new URLSearchParams(query.filter(([key]) => !aboutKey(key).tracks)).toString();
    }
    // Written in its normal form and without tracking, it may be one of the recognised addresses after all.
    const standsFor = project(url.href, url);
    if (standsFor !== undefined) return classify(standsFor, depth);
    return { allowed: true, reason: 'public', url: url.href, publicHome: home };
  }

  return { classifyURL: (raw) => classify(raw, 0), publicHome };
}
