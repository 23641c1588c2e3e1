// The row of open website-chat tabs, in the order in which they were opened.
import type { ChatTab, ListedChatTab } from '../../shared/app-state.ts';
import type { SavedChatTab } from '../../shared/workspace/workspace.ts';
import type { Rooms } from './room-catalog.ts';

const MOST_ABSENT = 500;

/**
 * Saved tabs of pages that aren't there now come back with their pages. When there are too many, those go first that
 * nobody used: a site with a map gives a new address with every move.
 */
function keptTabs(absent: readonly SavedChatTab[]): SavedChatTab[] {
  let spare = absent.length - MOST_ABSENT;
  return absent.filter(({ unused }) => !(unused && spare-- > 0)).slice(-MOST_ABSENT);
}

/** `isSessionOnly`: nothing but this run knows the page. `lastAt`: where somebody was last, by page. */
export function savedTabs(
  absent: readonly SavedChatTab[],
  open: readonly ChatTab[],
  isSessionOnly: (page: string) => boolean,
  lastAt: ReadonlyMap<string, string>,
): SavedChatTab[] {
  const saved = open.map(({ id: _, ...tab }) => ({
    ...tab,
    ...(isSessionOnly(tab.page) ? { sessionOnly: true } : {}),
    ...(lastAt.get(tab.page) === tab.room ? { last: true } : {}),
  }));
  return [...keptTabs(absent), ...saved];
}

export interface ChatTabs {
  clear(): void;
  open(room: string, page: string, unused?: boolean): void;
  /** Gives the tab that takes the closed one's place: the next in the row, else the last. */
  close(id: string): ChatTab | undefined;
  /** Drops the tabs whose room or page is gone. */
  prune(rooms: Rooms): void;
  get(id: string): ChatTab | undefined;
  all(): readonly ChatTab[];
  list(rooms: Rooms, unread: ReadonlyMap<string, number>): ListedChatTab[];
}

export function createChatTabs(): ChatTabs {
  let tabs: readonly ChatTab[] = [];
  const get = (id: string) => tabs.find((tab) => tab.id === id);
  return {
    clear() {
      tabs = [];
    },
    open(room, page, unused = false) {
      const id = `${room}:${page}`;
      const known = get(id);
      const tab = { id, room, page, ...(unused ? { unused } : {}) };
      if (!known) tabs = [...tabs, tab];
      else if (known.unused && !unused) tabs = tabs.map((each) => (each === known ? tab : each));
    },
    close(id) {
      const place = tabs.findIndex((tab) => tab.id === id);
      if (place < 0) return undefined;
      tabs = tabs.toSpliced(place, 1);
      return tabs[place] ?? tabs.at(-1);
    },
    prune(rooms) {
      tabs = tabs.filter(({ room, page }) => rooms.has(room) && rooms.has(page));
    },
    get,
    all: () => tabs,
    list: (rooms, unread) =>
      tabs.map((tab) => {
        const room = rooms.get(tab.room);
        return {
          ...tab,
          title: room?.title ?? 'Chat',
          scope: room?.scope ?? 'page',
          unread: unread.get(tab.room) ?? 0,
        };
      }),
  };
}
