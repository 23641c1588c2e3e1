// One unsent text for each chat. The draft cache is the only memory: a room that comes back finds its words there.
import type { Drafts } from '../../../page/kit/unsent-text.ts';
import { type DraftCache, textOf } from '../ground/draft-cache.ts';

/** The saved drafts lead back to it. */
export interface RoomPlace {
  readonly url: string;
  readonly scope: 'page' | 'site';
}

/** The title is stored data, and the same in every language. */
export const createChatDrafts = (
  cache: Pick<DraftCache, 'get' | 'getFresh' | 'set' | 'remove'>,
  title: string,
  keyOf: (room: string) => string,
  placeOf: (room: string) => RoomPlace | undefined = () => undefined,
): Drafts => {
  const text = (room: string) => textOf(cache.get(keyOf(room)));
  return {
    text,
    latest: async (room) => textOf(await cache.getFresh(keyOf(room))),
    write(room, next) {
      if (next === text(room)) return;
      const { url, scope } = placeOf(room) ?? {};
      if (next) cache.set(keyOf(room), { text: next, title, ...(url ? { url, scope } : {}) });
      else cache.remove(keyOf(room));
    },
  };
};
