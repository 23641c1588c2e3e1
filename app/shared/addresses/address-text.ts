// Reading the texts inside an address. It happens for every tab of every snapshot, so nothing is done twice.

/** Nobody writes a longer address by hand, and what is longer is judged as if it were none. */
export const LONGEST_ADDRESS = 8192;

/**
 * One expression that finds any of the patterns, in a time that grows with the text and not with its square:
 * the author of a page also makes its address.
 */
export function anyOf(patterns: readonly string[]): RegExp {
  const quick = patterns.map((pattern) =>
    pattern
      // A pattern that begins with up to so many characters of a kind is found by a single one as well.
      .replace(/^(\[[^\]]+\])\{1,\d+\}/, '$1')
      // A run of any length before a dot is found by looking back from the dot: else each start reads the whole run
      // again.
      .replace(/^(.+\{\d+,\})\\\.(.*)$/, '\\.(?<=$1\\.)$2'),
  );
  return new RegExp(quick.map((pattern) => `(?:${pattern})`).join('|'), 'i');
}

/** A percent sign with which no encoded character begins. */
const LONE_SIGN = /%(?![0-9a-f]{2})/gi;

/**
 * Undoes up to three layers of percent-encoding. Throws when a text is encoded deeper or wrongly:
 * what can't be read can't be judged. Once a layer is gone, a lone percent sign is what somebody wrote: "100 %".
 */
export function decoded(text: string, isInside = false): string {
  let current = text;
  for (let pass = 0; pass < 3; pass++) {
    if (!current.includes('%') && !current.includes('+')) return current;
    const encoded = pass > 0 || isInside ? current.replace(LONE_SIGN, '%25') : current;
    current = decodeURIComponent(encoded.replaceAll('+', ' '));
  }
  if (/%[0-9a-f]{2}/i.test(current)) throw new URIError('Encoded too deeply');
  return current;
}

type Pair = [key: string, value: string];

/** The pairs of a query without its "?", as the URL standard splits it. Most need no decoding. */
export function pairsOf(query: string): Pair[] {
  if (query.includes('%') || query.includes('+')) return [...new URLSearchParams(`?${query}`)];
  const pairs: Pair[] = [];
  for (const part of query.split('&')) {
    const equals = part.indexOf('=');
    if (part) pairs.push(equals < 0 ? [part, ''] : [part.slice(0, equals), part.slice(equals + 1)]);
  }
  return pairs;
}

/** Removes what a link to "#", an empty form or a marked passage leaves behind an address: the page is the same. */
export function dropTraces(url: URL): void {
  if (!url.search) url.search = '';
  const [fragment = ''] = url.hash.split(':~:');
  if (fragment.length <= 1) url.hash = '';
  else if (fragment !== url.hash) url.hash = fragment;
}
