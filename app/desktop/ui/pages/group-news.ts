// Which of the list's groups have something new. A folded one opens by itself when somebody writes there.
import type { AppState } from '../../../shared/app-state.ts';
import { MANUAL } from '../../../shared/browsers/browser-groups.ts';
import { rowsOf, unreadOf } from './list-model.ts';
import type { SavedPages } from './saved-pages.ts';

interface Place {
  readonly group: string;
  readonly folded: boolean;
  /** What its row is called within the group. */
  readonly key: string;
}

export interface GroupNews {
  /** The folded groups that new messages have opened. */
  readonly opened: Set<string>;
  readonly unread: ReadonlySet<string>;
  notice(state: AppState): void;
}

export function createGroupNews(saved: SavedPages, reveal: (group: string, key: string) => void): GroupNews {
  const opened = new Set<string>();
  const unread = new Set<string>();
  let counts: ReadonlyMap<string, number> = new Map();
  let noticed: AppState | undefined;

  /** Pages of this device stand in a folder, wherever their owner has put them. */
  function savedPlaces(state: AppState): ReadonlyMap<string, Place> {
    const places = new Map<string, Place>();
    for (const { id: group, collapsed: folded, items } of saved.groups(state)) {
      for (const { url, manualIds } of items) {
        for (const id of manualIds) places.set(id, { group, folded, key: url });
      }
    }
    return places;
  }

  return {
    opened,
    unread,
    notice(state) {
      const same = state.browsers === noticed?.browsers && state.rooms === noticed.rooms;
      noticed = state;
      if (same) return;
      const currentCounts = new Map<string, number>();
      const places = savedPlaces(state);
      let newest: Place | undefined;
      unread.clear();
      for (const { id, tabs, collapsed } of state.browsers) {
        const folded = saved.layoutCollapsed(id, collapsed);
        for (const tab of tabs) {
          const place: Place | undefined =
            id === MANUAL ? places.get(String(tab.id)) : { group: id, folded, key: String(tab.id) };
          const key = `${id}:${tab.id}`;
          const messages = unreadOf(tab, state.rooms);
          currentCounts.set(key, messages);
          if (!place || messages === 0) continue;
          unread.add(place.group);
          if (messages <= (counts.get(key) ?? messages)) continue;
          if (place.folded) opened.add(place.group);
          // Only one of the tabs at an address has a row.
          if (id === MANUAL || rowsOf(tabs).includes(tab)) newest = place;
        }
      }
      counts = currentCounts;
      if (newest) reveal(newest.group, newest.key);
    },
  };
}
