// Names in a text that call somebody: "@Mira". They may begin anywhere, also inside a word.

export const MENTION = /@[A-Za-z0-9][A-Za-z0-9_.-]{2,23}/g;

/** Each name once, as it is written first. */
export function mentionsIn(text: string): string[] {
  const names = new Map<string, string>();
  for (const [mention] of text.matchAll(MENTION)) {
    const name = mention.slice(1);
    if (!names.has(name.toLowerCase())) names.set(name.toLowerCase(), name);
  }
  return [...names.values()];
}
