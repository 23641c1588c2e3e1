// The part of a conversation that is on the page: one stretch without holes. Messages are numbered without gaps, so it
// always shows whether two pages meet.
import type { ConversationMessage } from '../../../shared/conversations/conversations.ts';

export interface MessageWindow {
  /** Oldest first. */
  readonly items: readonly ConversationMessage[];
  /** The newest that anybody knows of. */
  readonly last: number;
}

export const NOTHING_SHOWN: MessageWindow = { items: [], last: 0 };

/** On the page at once. Anyone who reads on at one end comes back to the other one page by page. */
export const MOST_SHOWN = 400;

const first = ({ items }: MessageWindow) => items[0]?.sequence ?? 1;
const end = ({ items }: MessageWindow) => items.at(-1)?.sequence ?? 0;

export const hasOlder = (shown: MessageWindow): boolean => first(shown) > 1;
export const hasNewer = (shown: MessageWindow): boolean => end(shown) < shown.last;
/** What the page before the first message begins with, counted from the newest. */
export const olderOffset = (shown: MessageWindow): number => shown.last - first(shown) + 1;

/** Another page that meets what is shown, or overlaps it: it is the newer knowledge. */
export function join(shown: MessageWindow, page: readonly ConversationMessage[]): MessageWindow {
  const [from, to] = [page[0]?.sequence, page.at(-1)?.sequence];
  if (from === undefined || to === undefined) return shown;
  // So much has come meanwhile that the page lies elsewhere: the next one is counted from there.
  if (shown.items.length > 0 && (from > end(shown) + 1 || to < first(shown) - 1)) {
    return { ...shown, last: Math.max(shown.last, to) };
  }
  const before = shown.items.filter(({ sequence }) => sequence < from);
  const after = shown.items.filter(({ sequence }) => sequence > to);
  const all = [...before, ...page, ...after];
  const items = from < first(shown) ? all.slice(0, MOST_SHOWN) : all.slice(-MOST_SHOWN);
  return { items, last: Math.max(shown.last, to) };
}

/** A page that somebody looks for, with so many newer messages behind it. */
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

/** The same stretch, as a page that lies in it or across its ends knows it now. */
export function refreshed(shown: MessageWindow, page: readonly ConversationMessage[]): MessageWindow {
  const known = new Map(page.map((item) => [item.sequence, item]));
  return { ...shown, items: shown.items.map((item) => known.get(item.sequence) ?? item) };
}

/** The newest page has come. Anyone who reads an old one stays there; anyone at the end goes on at the end. */
export function withNewest(shown: MessageWindow, page: readonly ConversationMessage[], goThere = false): MessageWindow {
  const [from, to] = [page[0]?.sequence ?? 1, page.at(-1)?.sequence ?? 0];
  const meets = from <= end(shown) + 1;
  if (shown.items.length > 0 && meets) return join(shown, page);
  if (shown.items.length > 0 && hasNewer(shown) && !goThere) return { ...shown, last: Math.max(shown.last, to) };
  return { items: page, last: to };
}
