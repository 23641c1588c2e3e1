// The part of a conversation that is on the page: one stretch, in which nothing is missing that can be read. Messages
// are numbered without gaps, so it always shows whether two pages meet.
import type { ConversationMessage } from '../../../shared/conversations/conversations.ts';

export interface MessageWindow {
  /**
   * All that can be read from `first` to `end`, oldest first. Of deleted messages, and those by blocked people, only the
   * places are left.
   */
  readonly items: readonly ConversationMessage[];
  readonly first: number;
  readonly end: number;
  /** The number of the newest message that anybody knows of. */
  readonly last: number;
}

type Page = readonly ConversationMessage[];

export const NOTHING_SHOWN: MessageWindow = { items: [], first: 1, end: 0, last: 0 };

/** How many messages are shown at once. Anyone who reads on at one end comes back to the other one page by page. */
export const MOST_SHOWN = 400;

export const hasOlder = ({ first }: MessageWindow): boolean => first > 1;
export const hasNewer = ({ end, last }: MessageWindow): boolean => end < last;

/** On which side of what is shown one reads on. */
export type Way = 'before' | 'after';
export const edgeOf = ({ first, end }: MessageWindow, way: Way): number => (way === 'before' ? first : end);

function stretchOf(page: Page): MessageWindow {
  const end = page.at(-1)?.sequence ?? 0;
  return { items: page.filter(({ deleted }) => !deleted), first: page[0]?.sequence ?? 1, end, last: end };
}

/** Leaves so many of the newest messages. */
export function newestOf(shown: MessageWindow, most: number): MessageWindow {
  const items = shown.items.slice(-most);
  return items.length < shown.items.length ? { ...shown, items, first: items[0]?.sequence ?? shown.first } : shown;
}
function oldestOf(shown: MessageWindow, most: number): MessageWindow {
  const items = shown.items.slice(0, most);
  return items.length < shown.items.length ? { ...shown, items, end: items.at(-1)?.sequence ?? shown.end } : shown;
}

/** Adds a stretch that meets what is shown. Where they overlap, it is newer. */
function join(shown: MessageWindow, added: MessageWindow): MessageWindow {
  const [first, end] = [Math.min(shown.first, added.first), Math.max(shown.end, added.end)];
  const before = shown.items.filter(({ sequence }) => sequence < added.first);
  const after = shown.items.filter(({ sequence }) => sequence > added.end);
  const all = { items: [...before, ...added.items, ...after], first, end, last: Math.max(shown.last, added.last) };
  return added.first < shown.first ? oldestOf(all, MOST_SHOWN) : newestOf(all, MOST_SHOWN);
}

/** Adds the page before or after what is shown. The server has passed over what can't be read between them. */
export function withPage(shown: MessageWindow, page: Page, way: Way): MessageWindow {
  const added = stretchOf(page);
  const between =
    way === 'before' ? { end: Math.max(added.end, shown.first - 1) } : { first: Math.min(added.first, shown.end + 1) };
  return join(shown, { ...added, ...between });
}

/** Takes the newest page. Anyone who reads an old one stays there; anyone at the end goes on at the end. */
export function withNewest(shown: MessageWindow, page: Page, goThere = false): MessageWindow {
  const added = stretchOf(page);
  if (shown.end > 0 && added.first <= shown.end + 1) return join(shown, added);
  if (shown.end > 0 && hasNewer(shown) && !goThere) return { ...shown, last: Math.max(shown.last, added.last) };
  return added;
}

/** Shows a page that somebody looks for. `newer` tells how many messages come after it. */
export function around({ last }: MessageWindow, page: Page, newer: number): MessageWindow {
  const found = stretchOf(page);
  return { ...found, last: Math.max(last, found.end + newer) };
}

export const withoutMessage = (shown: MessageWindow, id: string): MessageWindow => ({
  ...shown,
  items: shown.items.filter((item) => item.id !== id),
});

/** Brings what is shown up to date with the page that was asked for before a place, and goes no further than before. */
export function refreshed(shown: MessageWindow, page: Page, before: number): MessageWindow {
  const { items, first } = stretchOf(page);
  const [from, to] = [Math.max(first, shown.first), Math.min(before - 1, shown.end)];
  if (from > to) return shown;
  const here = items.filter(({ sequence }) => sequence >= from && sequence <= to);
  return join(shown, { ...shown, items: here, first: from, end: to });
}
