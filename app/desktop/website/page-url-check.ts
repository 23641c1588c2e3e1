// Confirms that a typed address is a public web page that exists, by small questions to vetted addresses only.
import { type HostMapping, routeOf } from '../../../platform/network/host-mapping.ts';
import { type Probe, type ProbeResult, probeURL } from '../../../platform/network/probe.ts';
import { isUnknownHost, type Resolve, resolveHost } from '../../../platform/network/resolve.ts';
import { isDottedIPv4 } from '../../shared/addresses/hosts.ts';
import { canonicalize, manualURL } from '../../shared/addresses/urls.ts';
import {
  type ConfirmedPage,
  failure,
  type PageCheckCode,
  type PageCheckFailure,
  type PageCheckResult,
} from '../../shared/website/page-check-result.ts';
import { publicAddress } from './public-address.ts';
import { createTimeBudget, type TimeBudget } from './time-budget.ts';

const WHOLE_CHECK = 5_000;
/** A silent first try of a home page must not eat the time of the others. */
const FIRST_HOP_OF_HOME = 1_200;
const LOOKUP = 900;
const FIRST_PROBE = 1_100;
const LATER_PROBE = 1_800;
const MOST_HOPS = 6;
/** A last try needs some time to be worth it. */
const RETRY_NEEDS = 500;

/** Nothing speaks against such a page. If it wants a cookie first, it leads everybody without one back to itself. */
const OPEN: readonly PageCheckCode[] = ['unconfirmed', 'timeout', 'redirect_limit'];

const NOT_PUBLIC = /\.(?:invalid|test|example)$/;

export interface PageCheckOptions {
  readonly allowUnconfirmedPublic?: boolean;
  readonly timeoutMs?: number;
  readonly resolve?: Resolve;
  readonly probe?: Probe;
  /** Mapped hosts count as vetted, whatever their ending and address, and are asked where the mapping leads. */
  readonly mapping?: HostMapping | undefined;
  /** The languages of whoever wants to read the page. */
  readonly language?: string;
}

export function parseURL(raw: unknown, mapping?: HostMapping): URL | null {
  if (typeof raw !== 'string' || raw.length > 8192 || /[\s\\]/.test(raw.trim())) return null;
  const text = raw.trim();
  const url = URL.parse(/^[a-z][a-z0-9+.-]*:/i.test(text) ? text : `https://${text}`);
  if (!url || !/^https?:$/.test(url.protocol) || url.username || url.password || url.port) return null;
  if (!url.hostname.includes('.')) return null;
  if (NOT_PUBLIC.test(url.hostname) && !routeOf(mapping, url.hostname)) return null;
  const clean = manualURL(url.href);
  return clean === null ? null : new URL(clean);
}

const isHome = (url: URL) => url.pathname === '/' && !url.search;

/** Newspapers ask about cookies before they show a page, and lead back to it. Nobody meets at that question. */
export const asksFirst = (question: URL, page: URL): boolean =>
  [question.origin + question.pathname, page.href].every((address) => manualURL(address) !== null) &&
  [...question.searchParams.values()]
    .filter((next) => /^(?:https?:)?\//i.test(next))
    .some((next) => canonicalize(URL.parse(next, question.href)?.href) === canonicalize(page.href));

/** The page over https and http, with and without "www.". */
function variantsOf(input: URL, mapping?: HostMapping): URL[] {
  const hosts = [input.hostname];
  if (!isDottedIPv4(input.hostname)) {
    hosts.push(input.hostname.startsWith('www.') ? input.hostname.slice(4) : `www.${input.hostname}`);
  }
  const variants = new Map<string, URL>();
  for (const scheme of ['https', 'http']) {
    for (const host of hosts) {
      const url = parseURL(`${scheme}://${host}${input.pathname}${input.search}${input.hash}`, mapping);
      if (url) variants.set(url.href, url);
    }
  }
  return [...variants.values()];
}

export async function checkPageURL(raw: unknown, options: PageCheckOptions = {}): Promise<PageCheckResult> {
  const input = parseURL(raw, options.mapping);
  if (!input) return failure('invalid_url');
  const budget = createTimeBudget(Math.min(WHOLE_CHECK, Math.max(1, options.timeoutMs || WHOLE_CHECK)));
  const check = new PageCheck(input, budget, options);
  let timer: NodeJS.Timeout | undefined;
  const over = new Promise<PageCheckFailure>((resolve) => {
    timer = setTimeout(() => resolve(failure('timeout')), budget.deadline - budget.now());
  });
  try {
    const result = await Promise.race([check.run(), over]);
    return options.allowUnconfirmedPublic ? check.withPublicInput(result) : result;
  } finally {
    clearTimeout(timer);
    budget.end();
  }
}

/** Ends the whole check, whatever else could still be tried. */
class Answer {
  readonly result: PageCheckResult;
  constructor(result: PageCheckResult) {
    this.result = result;
  }
}

class PageCheck {
  readonly #input: URL;
  readonly #budget: TimeBudget;
  readonly #options: PageCheckOptions;
  readonly #lookups = new Map<string, Promise<readonly string[]>>();
  /** Where redirects led that nobody has looked up yet. */
  readonly #unverified = new Set<string>();
  #inputIsPublic = false;
  #inputIsMissing = false;
  #answeredSafely = false;
  #retry: { rank: number; url: URL } | undefined;
  /** The first address that gave no answer to a quick try: it may only be slow. */
  #silent: URL | undefined;

  constructor(input: URL, budget: TimeBudget, options: PageCheckOptions) {
    this.#input = input;
    this.#budget = budget;
    this.#options = options;
  }

  async run(): Promise<PageCheckResult> {
    const results: PageCheckFailure[] = [];
    for (const variant of variantsOf(this.#input, this.#options.mapping)) {
      const result = await this.#follow(variant, false);
      if (result instanceof Answer) return result.result;
      results.push(result);
    }
    const retry = isHome(this.#input) ? this.#retry?.url : this.#silent;
    const timeLeft = this.#budget.deadline - this.#budget.now();
    if (retry && timeLeft > RETRY_NEEDS && results.some(({ code }) => code === 'unconfirmed')) {
      this.#lookups.delete(retry.hostname);
      const result = await this.#follow(retry, true);
      if (result instanceof Answer) return result.result;
      results.push(result);
    }
    return outcome(results);
  }

  /** An interactive check may open what is public but could not be confirmed. */
  withPublicInput(result: PageCheckResult): PageCheckResult {
    const open =
      !result.ok &&
      OPEN.includes(result.code) &&
      this.#inputIsPublic &&
      !this.#inputIsMissing &&
      this.#unverified.size === 0;
    return open ? { ...result, unconfirmedPublicUrl: this.#input.href } : result;
  }

  async #follow(variant: URL, isRetry: boolean): Promise<PageCheckFailure | Answer> {
    const budget = this.#budget;
    const visited = new Set<string>();
    let url = variant;
    for (let hop = 0; hop < MOST_HOPS; hop++) {
      if (budget.spent) return new Answer(failure('timeout'));
      if (visited.has(url.href)) {
        // The address was looked up when the chain first came by.
        this.#unverified.delete(url.href);
        return failure('redirect_limit');
      }
      visited.add(url.href);
      const quick = hop === 0 && !isRetry;
      const limit =
        quick && isHome(variant) ? Math.min(budget.deadline, budget.now() + FIRST_HOP_OF_HOME) : budget.deadline;

      const reached = await this.#ask(url, hop, limit, quick);
      if (reached instanceof Answer || 'code' in reached) return reached;
      if (quick && url.protocol === 'https:') this.#answeredSafely = true;
      const step = this.#judge(reached, url, variant);
      if (!(step instanceof URL)) return step;
      url = step;
    }
    return failure('redirect_limit');
  }

  async #ask(url: URL, hop: number, limit: number, quick: boolean): Promise<ProbeResult | PageCheckFailure | Answer> {
    const route = routeOf(this.#options.mapping, url.hostname);
    let addresses: readonly string[];
    try {
      addresses = route ? [route.address] : await this.#lookUp(url.hostname, limit);
    } catch (error) {
      return failure(isUnknownHost(error) ? 'dns_not_found' : 'unconfirmed');
    }
    if (addresses.length === 0) return failure('dns_not_found');
    if (!route && !addresses.every(publicAddress)) return new Answer(failure('unsafe_address'));
    if (url.hostname === this.#input.hostname) this.#inputIsPublic = true;
    this.#unverified.delete(url.href);
    const rank = hop > 0 ? 20 + hop : url.protocol === 'https:' ? 2 : 1;
    if (isHome(url) && rank > (this.#retry?.rank ?? 0)) this.#retry = { rank, url };
    return this.#probe(url, addresses, limit, quick);
  }

  /** Looks each host up once: what the resolver said, good or bad, stays for the rest of the check. */
  #lookUp(host: string, limit: number): Promise<readonly string[]> {
    if (isDottedIPv4(host)) return Promise.resolve([host]);
    let lookup = this.#lookups.get(host);
    if (!lookup) {
      const resolve = this.#options.resolve ?? resolveHost;
      lookup = this.#budget.run(this.#budget.share(limit, 1, LOOKUP), (signal) => resolve(host, signal));
      this.#lookups.set(host, lookup);
    }
    return lookup;
  }

  async #probe(
    url: URL,
    addresses: readonly string[],
    limit: number,
    quick: boolean,
  ): Promise<ProbeResult | PageCheckFailure | Answer> {
    const budget = this.#budget;
    const { mapping, language, probe = probeURL } = this.#options;
    const route = routeOf(mapping, url.hostname);
    const versionFour = addresses.filter(isDottedIPv4);
    const tried = (versionFour.length > 0 ? versionFour : addresses).slice(0, 2);
    for (const [index, address] of tried.entries()) {
      if (budget.now() >= limit) break;
      const slice = budget.share(limit, tried.length - index, quick ? FIRST_PROBE : LATER_PROBE);
      const target = route && mapping ? { ...route, authority: mapping.authority } : { address };
      try {
        return await budget.run(slice, (signal) => probe(url, { ...target, language }, signal));
      } catch {
        if (budget.spent) return new Answer(failure('timeout'));
      }
    }
    if (quick) this.#silent ??= url;
    return failure('unconfirmed');
  }

  /** What an answer means: the end of the check, the end of this variant, or the next address. */
  #judge({ status, location, challenge }: ProbeResult, url: URL, variant: URL): PageCheckFailure | Answer | URL {
    if (status === 404 || status === 410) {
      if (variant.hostname === this.#input.hostname) this.#inputIsMissing = true;
      return failure('not_found', status);
    }
    const confirmed: ConfirmedPage = {
      ok: true,
      exists: true,
      url: url.href,
      checkedInput: this.#input.href,
      verifiedRedirects: true,
      ...(this.#answeredSafely ? {} : { plainOnly: true }),
    };
    const target = location === undefined ? null : URL.parse(location, url.href);
    // As in browsers, the fragment stays: what it names has a Second Layer of its own.
    if (target && !target.hash) target.hash = url.hash;
    const asked = [302, 303, 307].includes(status) && target !== null && asksFirst(target, url);
    if (challenge || asked || [401, 403, 405, 429, 451].includes(status)) {
      if (!isHome(url)) return failure('unconfirmed', status);
      return new Answer({ ...confirmed, reachable: true, websiteProtected: true, contentRead: false, status });
    }
    if (status >= 200 && status < 300) return new Answer(confirmed);
    if ([301, 302, 303, 307, 308].includes(status) && location !== undefined) {
      const next = parseURL(target?.href, this.#options.mapping);
      if (!next) return new Answer(failure('unsafe_address'));
      this.#unverified.add(next.href);
      return next;
    }
    return failure('unconfirmed', status);
  }
}

function outcome(results: readonly PageCheckFailure[]): PageCheckFailure {
  const first = (code: PageCheckCode) => results.find((result) => result.code === code);
  // Many hosts exist only with "www.", or only without: the missing one says nothing of the one that has answered.
  const known = first('unconfirmed') ?? first('redirect_limit') ?? first('not_found') ?? first('dns_not_found');
  return known ?? failure('unconfirmed');
}
