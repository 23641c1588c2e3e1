// The part of a conversation that is on the page: one stretch without holes. Messages are numbered without gaps, so it
// always shows whether two pages meet.
import type { ConversationMessage } from '../../../shared/conversations/conversations.ts';

export interface MessageWindow {
  /** Oldest first. */
  readonly items: readonly ConversationMessage[];
  /** The number of the newest message that anybody knows of. */
  readonly last: number;
}

export const NOTHING_SHOWN: MessageWindow = { items: [], last: 0 };

/** How many messages are shown at once. Anyone who reads on at one end comes back to the other one page by page. */
export const MOST_SHOWN = 400;

const first = ({ items }: MessageWindow) => items[0]?.sequence ?? 1;
const end = ({ items }: MessageWindow) => items.at(-1)?.sequence ?? 0;

export const hasOlder = (shown: MessageWindow): boolean => first(shown) > 1;
export const hasNewer = (shown: MessageWindow): boolean => end(shown) < shown.last;
/** Where the page before the first message begins, counted from the newest one. */
export const olderOffset = (shown: MessageWindow): number => shown.last - first(shown) + 1;

/** Adds a page that meets what is shown. Where they overlap, the page is newer. */
export function join(shown: MessageWindow, page: readonly ConversationMessage[]): MessageWindow {
  const [from, to] = [page[0]?.sequence, page.at(-1)?.sequence];
  if (from === undefined || to === undefined) return shown;
  // So many messages have come that the page doesn't meet what is shown: the next one is counted from its end.
  if (shown.items.length > 0 && (from > end(shown) + 1 || to < first(shown) - 1)) {
    return { ...shown, last: Math.max(shown.last, to) };
  }
  const before = shown.items.filter(({ sequence }) => sequence < from);
  const after = shown.items.filter(({ sequence }) => sequence > to);
  const all = [...before, ...page, ...after];
  const items = from < first(shown) ? all.slice(0, MOST_SHOWN) : all.slice(-MOST_SHOWN);
  return { items, last: Math.max(shown.last, to) };
}

/** Shows a page that somebody looks for. `newer` tells how many messages come after it. */
export const around = (
  { last }: MessageWindow,
  page: readonly ConversationMessage[],
  newer: number,
): MessageWindow => ({ items: page, last: Math.max(last, (page.at(-1)?.sequence ?? 0) + newer) });

/** What is deleted keeps its place: the others are counted by it. */
export const withoutMessage = ({ items, last }: MessageWindow, id: string): MessageWindow => ({
  items: items.map((item) => (item.id === id ? { ...item, deleted: true } : item)),
  last,
});

/** Brings the shown messages up to date with a page, and adds none. */
export function refreshed(shown: MessageWindow, page: readonly ConversationMessage[]): MessageWindow {
  const known = new Map(page.map((item) => [item.sequence, item]));
  return { ...shown, items: shown.items.map((item) => known.get(item.sequence) ?? item) };
}

/** Takes the newest page. Anyone who reads an old one stays there; anyone at the end goes on at the end. */
export function withNewest(shown: MessageWindow, page: readonly ConversationMessage[], goThere = false): MessageWindow {
  const [from, to] = [page[0]?.sequence ?? 1, page.at(-1)?.sequence ?? 0];
  const meets = from <= end(shown) + 1;
  if (shown.items.length > 0 && meets) return join(shown, page);
  if (shown.items.length > 0 && hasNewer(shown) && !goThere) return { ...shown, last: Math.max(shown.last, to) };
  return { items: page, last: to };
}
