// The row of open website-chat tabs, in the order in which they were opened.
import type { ChatTab, ListedChatTab } from '../../shared/app-state.ts';
import type { Rooms } from './room-catalog.ts';

export interface ChatTabs {
  clear(): void;
  open(room: string, page: string): void;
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
    open(room, page) {
      const id = `${room}:${page}`;
      if (!get(id)) tabs = [...tabs, { id, room, page }];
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
