// The notifications of one side of the app: Second Layers, or people and their conversations. The server has one list of
// them.

import { createPagedList, type Page, type PagedList, type PagedListOptions } from '../../../page/kit/paged-list.ts';
import type { ActivityNotification } from '../../../shared/layers/layer-actions.ts';
import { askServer } from '../ground/ask-server.ts';
import { pressOnce } from '../ground/press-once.ts';

/** Loads one side's notifications, page by page. A look for news at the top leaves readers further down alone. */
export function ownPages(
  isOwn: (notification: ActivityNotification) => boolean,
  ask: typeof askServer = askServer,
): (shown: number) => Promise<Page<ActivityNotification>> {
  /** How far the server's list had come when so many were shown: it counts those of the other side, too. */
  const reached = new Map<number, number>();
  return async (shown) => {
    for (let fetched = shown ? (reached.get(shown) ?? shown) : 0; ; ) {
      const { items, more } = await ask('notifications', { offset: fetched });
      fetched += items.length;
      const own = items.filter(isOwn);
      if (!own.length && more && items.length) continue;
      reached.set(shown + own.length, fetched);
      return { items: own, more };
    }
  };
}

export interface NotificationList {
  readonly list: PagedList<ActivityNotification>;
  readonly marking: boolean;
  markAll(): Promise<void>;
}

export function createNotificationList(
  options: Omit<PagedListOptions<ActivityNotification>, 'load' | 'key'> & {
    isOwn(notification: ActivityNotification): boolean;
    failed(error: unknown): void;
  },
): NotificationList {
  const { isOwn, failed, redraw, signal } = options;
  let marking = false;
  const list = createPagedList<ActivityNotification>({ ...options, load: ownPages(isOwn), key: ({ id }) => id });

  async function readAll(): Promise<void> {
    for (let offset = 0, more = true; more && !signal.aborted; ) {
      const page = await askServer('notifications', { offset });
      const ids = page.items.filter((each) => isOwn(each) && !each.seen).map(({ id }) => id);
      if (ids.length) await askServer('notification-read', { ids });
      offset += page.items.length;
      more = page.more && page.items.length > 0;
    }
  }
  async function markAll(): Promise<void> {
    if (marking) return;
    marking = true;
    redraw();
    try {
      await pressOnce('all notifications', readAll);
    } catch (error) {
      if (!signal.aborted) failed(error);
    }
    marking = false;
    if (!signal.aborted) void list.reload();
  }

  return {
    list,
    get marking() {
      return marking;
    },
    markAll,
  };
}
