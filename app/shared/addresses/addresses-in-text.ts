// Web addresses in what people write.

/** An address ends at marks that turn the reading direction: behind one, it would read as another. */
const ADDRESS = /https?:\/\/[^\s<>"\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]+/gi;
const BARE = /^https?:\/\/$/i;
/** What ends a sentence, in whatever script. */
const ENDS = /['’”“»«.,:;!?…،؛؟۔。，、！？：；」』】》）]/;
const CLOSING: Readonly<Record<string, string>> = { ')': '(', ']': '[', '}': '{' };

/** The address without what ends the sentence around it. A closing bracket belongs to it when it was opened in it. */
function addressIn(text: string): string {
  const signCounts: Record<string, number> = {};
  for (const sign of text) signCounts[sign] = (signCounts[sign] ?? 0) + 1;
  let end = text.length;
  for (; end > 0; end--) {
    const last = text.charAt(end - 1);
    const opening = CLOSING[last];
    if (opening ? (signCounts[last] ?? 0) <= (signCounts[opening] ?? 0) : !ENDS.test(last)) break;
    signCounts[last] = (signCounts[last] ?? 0) - 1;
  }
  return text.slice(0, end);
}

/** All web addresses in a text, in their order and as they stand there. */
export function addressesIn(text: string): { readonly address: string; readonly index: number }[] {
  return [...text.matchAll(ADDRESS)]
    .map(({ 0: found, index }) => ({ address: addressIn(found), index }))
    .filter(({ address }) => !BARE.test(address));
}
