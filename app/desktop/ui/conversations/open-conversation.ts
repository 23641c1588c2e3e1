// The conversation that is open: what was said in it, kept current. Whatever was asked for another one draws nothing.
import type { MessagePage } from '../../../shared/conversations/conversation-actions.ts';
import { live } from '../../../shared/page/live.ts';
import { askLayers } from '../layers/ask-layers.ts';
import { hasNewer, join, type MessageWindow, NOTHING_SHOWN, olderOffset, withNewest } from './message-window.ts';

type About = Pick<MessagePage, 'conversation' | 'members'>;

export interface OpenConversation {
  readonly id: string;
  readonly shown: MessageWindow;
  /** Nothing until the server has told. */
  readonly about: About | undefined;
  readonly problem: string;
  open(id: string): void;
  refresh(): Promise<boolean>;
  /** Passes over its turn while an answer is under way. */
  tick(): void;
  older(): Promise<void>;
  newer(): Promise<void>;
  /** To the end, wherever one reads. */
  toNewest(): Promise<void>;
  goTo(message: string): Promise<void>;
  markRead(): void;
}

export function createOpenConversation(
  changed: () => void,
  /** The server knows that somebody has read so far. */
  read: () => void,
  ask: typeof askLayers = askLayers,
): OpenConversation {
  let id = '';
  let generation = 0;
  let shown = NOTHING_SHOWN;
  let about: About | undefined;
  let headRevision = '';
  let problem = '';
  let goThere = false;
  let readUntil = '';
  let reading = false;

  function forget(): void {
    generation++;
    [shown, about, headRevision, problem, readUntil, reading] = [NOTHING_SHOWN, undefined, '', '', '', false];
  }
  const newest = live({
    owner: () => generation,
    load: () => ask('messages', { conversation: id, ...(headRevision && !goThere ? { headRevision } : {}) }),
    draw({ items, headRevision: revision, conversation, members }) {
      about = { conversation, members };
      problem = '';
      if (items) shown = withNewest(shown, items, goThere);
      goThere = false;
      headRevision = revision;
      changed();
    },
    failed(error) {
      problem = (error as Error).message;
      changed();
    },
  });

  /** Gives nothing once another conversation is open. */
  async function page(where: { readonly offset: number } | { readonly anchor: string }) {
    const asked = generation;
    const { items = [] } = await ask('messages', { conversation: id, ...where });
    return asked === generation ? items : undefined;
  }

  return {
    get id() {
      return id;
    },
    get shown() {
      return shown;
    },
    get about() {
      return about;
    },
    get problem() {
      return problem;
    },
    open(next) {
      if (next === id) return;
      id = next;
      forget();
      if (id) void newest.refresh();
    },
    refresh: newest.refresh,
    tick() {
      if (id && !newest.busy) void newest.refresh();
    },
    async older() {
      const before = shown.items[0]?.id;
      // What came since the last look has moved the pages on.
      await newest.refresh();
      const items = before && before === shown.items[0]?.id ? await page({ offset: olderOffset(shown) }) : undefined;
      if (items) shown = join(shown, items);
      changed();
    },
    async newer() {
      const anchor = shown.items.at(-1)?.id;
      const items = anchor && hasNewer(shown) ? await page({ anchor }) : undefined;
      if (items) shown = join(shown, items);
      changed();
    },
    async toNewest() {
      goThere = true;
      await newest.refresh();
    },
    async goTo(message) {
      if (shown.items.some((item) => item.id === message)) return;
      const items = await page({ anchor: message });
      // The newest page tells soon how far it is from here.
      if (items) shown = { items, last: Math.max(shown.last, items.at(-1)?.sequence ?? 0) };
      changed();
    },
    markRead() {
      const last = shown.items.at(-1)?.id ?? '';
      if (!last || last === readUntil || reading || hasNewer(shown)) return;
      const asked = generation;
      reading = true;
      void ask('conversation-read', { conversation: id }).then(
        () => {
          if (asked === generation) [readUntil, reading] = [last, false];
          read();
        },
        // The next refresh tries again.
        () => {
          if (asked === generation) reading = false;
        },
      );
    },
  };
}
