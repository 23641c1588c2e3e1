// One unsent text for each chat. The draft cache is the only memory: a room that comes back finds its words there.
import { type DraftCache, textOf } from '../drafts/draft-cache.ts';

export interface ChatDrafts {
  text(room: string): string;
  /** Other windows' words included. */
  latest(room: string): Promise<string>;
  /** What stands in the composer now. Emptied by the user, the draft is gone. */
  type(room: string, text: string): void;
  /** The server has this text. What was typed since then stays. */
  sent(room: string, text: string): void;
}

/** The title is stored data, and the same in every language. */
export const createChatDrafts = (
  cache: Pick<DraftCache, 'get' | 'getFresh' | 'set' | 'remove'>,
  title: string,
  keyOf: (room: string) => string,
): ChatDrafts => {
  const drafts: ChatDrafts = {
    text: (room) => textOf(cache.get(keyOf(room))),
    latest: async (room) => textOf(await cache.getFresh(keyOf(room))),
    type(room, text) {
      if (text === drafts.text(room)) return;
      if (text) cache.set(keyOf(room), { text, title });
      else cache.remove(keyOf(room));
    },
    sent(room, text) {
      const now = drafts.text(room);
      if (now.startsWith(text)) drafts.type(room, now.slice(text.length));
    },
  };
  return drafts;
};
