// The conversation that is open: what was said in it, kept current. Whatever was asked for another one draws nothing.

import { live } from '../../../page/live.ts';
import type { MessagePage } from '../../../shared/conversations/conversation-actions.ts';
import { MESSAGE_PAGE } from '../../../shared/conversations/conversations.ts';
import type { UserError } from '../../../shared/user-error.ts';
import { askServer } from '../ground/ask-server.ts';
import {
  around,
  hasNewer,
  join,
  type MessageWindow,
  NOTHING_SHOWN,
  olderOffset,
  refreshed,
  withNewest,
  without,
} from './message-window.ts';

/** Who is no longer a member keeps nothing of it on the screen. */
const GONE = [403, 404];

/** Conversations that are there at once when somebody comes back to them. */
const MOST_KEPT = 12;

/** So long after the last words, others may be about to answer. */
const LIVELY = 60_000;

type About = Pick<MessagePage, 'conversation' | 'members'>;

export interface OpenConversation {
  readonly id: string;
  readonly shown: MessageWindow;
  /** Nothing until the server has told. */
  readonly about: About | undefined;
  readonly problem: string;
  /** There is nothing to open for its reader, however often they ask. */
  readonly over: boolean;
  /** Another page of it is on its way. */
  readonly turning: boolean;
  /** It was opened, or something was said in it, a moment ago. */
  readonly lively: boolean;
  open(id: string): void;
  /** Somebody else is signed in. */
  close(): void;
  refresh(): Promise<boolean>;
  /** Passes over its turn while an answer is under way. */
  tick(): void;
  older(): Promise<void>;
  newer(): Promise<void>;
  /** To the end, wherever one reads. */
  toNewest(): Promise<void>;
  goTo(message: string): Promise<void>;
  /** Somebody was blocked, or is heard again: nothing that is kept may show them for a moment. */
  blocksChanged(): void;
  /** It is deleted: nobody has to ask the server for that. */
  drop(message: string): void;
  markRead(): void;
}

export function createOpenConversation(
  /** Only when something looks different now. */
  changed: () => void,
  /** The server knows that somebody has read so far. */
  read: () => void,
  ask: typeof askServer = askServer,
): OpenConversation {
  const kept = new Map<
    string,
    { shown: MessageWindow; about: About | undefined; headRevision: string; goneRevision: string }
  >();
  let id = '';
  let generation = 0;
  let shown = NOTHING_SHOWN;
  let about: About | undefined;
  let headRevision = '';
  /** Of what is on the page, as far back as that goes. */
  let goneRevision = '';
  let lookingBack = false;
  let problem = '';
  let over = false;
  let turning = false;
  let goThere = false;
  let readUntil = '';
  let reading = false;
  let stirred = Number.NEGATIVE_INFINITY;

  function forget(): void {
    generation++;
    [shown, about, headRevision, problem] = [NOTHING_SHOWN, undefined, '', ''];
    [turning, goThere, readUntil, reading] = [false, false, '', false];
    [goneRevision, lookingBack] = ['', false];
  }
  function keep(): void {
    kept.delete(id);
    // Who left in the middle of an old page begins at the end again.
    if (!id || !about || hasNewer(shown)) return;
    kept.set(id, { shown: { ...shown, items: shown.items.slice(-MESSAGE_PAGE) }, about, headRevision, goneRevision });
    const [oldest = ''] = kept.keys();
    if (kept.size > MOST_KEPT) kept.delete(oldest);
  }
  const newest = live({
    owner: () => generation,
    load: () => ask('messages', { conversation: id, ...(headRevision && !goThere ? { headRevision } : {}) }),
    draw({ items, headRevision: revision, goneRevision: gone = '', conversation, members }) {
      const next = { conversation, members };
      const isNews = items !== undefined || problem !== '' || JSON.stringify(next) !== JSON.stringify(about);
      // Nothing has changed, and yet nothing is there: the next one is read in full.
      headRevision = items || headRevision ? revision : '';
      if (items) {
        [shown, goThere] = [withNewest(shown, items, goThere), false];
        stirred = performance.now();
      }
      goneRevision ||= gone;
      if (gone !== goneRevision) void lookBack(gone).catch(() => {});
      if (!isNews) return;
      [about, problem] = [next, ''];
      changed();
    },
    failed(error) {
      const { message, status = 0 } = error as UserError;
      const isGone = GONE.includes(status);
      // What stands there already says more than that a refresh has failed.
      if ((about && !isGone) || message === problem) return;
      if (isGone) forget();
      [problem, over] = [message, status === 404];
      changed();
    },
  });

  /** Gives nothing once another conversation is open. */
  async function page(where: { readonly offset: number } | { readonly anchor: string }) {
    const asked = generation;
    const { items = [], offset = 0 } = await ask('messages', { conversation: id, ...where });
    return asked === generation ? { items, offset } : undefined;
  }
  /** Something has gone, maybe further back than the newest page: all that is on the page is read anew, from its end. */
  async function lookBack(revision: string): Promise<void> {
    if (lookingBack) return;
    const asked = generation;
    lookingBack = true;
    try {
      let until = Math.min(shown.items.at(-1)?.sequence ?? 0, shown.last - MESSAGE_PAGE);
      while (until >= (shown.items[0]?.sequence ?? Number.POSITIVE_INFINITY)) {
        const found = await page({ offset: shown.last - until });
        const first = found?.items[0]?.sequence;
        if (!found || first === undefined) return;
        shown = refreshed(shown, found.items);
        until = Math.min(until, first) - 1;
      }
      goneRevision = revision;
      changed();
    } finally {
      if (asked === generation) lookingBack = false;
    }
  }
  /** One at a time: a second press wants no second page. */
  async function turn(step: () => Promise<void>): Promise<void> {
    if (turning) return;
    const asked = generation;
    turning = true;
    changed();
    try {
      await step();
    } finally {
      if (asked === generation) {
        turning = false;
        changed();
      }
    }
  }
  async function addOlder(): Promise<boolean> {
    const before = shown.items[0]?.id;
    const found = await page({ offset: olderOffset(shown) });
    if (found) shown = join(shown, found.items);
    return !found || shown.items[0]?.id !== before;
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
    get over() {
      return over;
    },
    get turning() {
      return turning;
    },
    get lively() {
      return performance.now() - stirred < LIVELY;
    },
    open(next) {
      if (next === id) return;
      keep();
      id = next;
      forget();
      stirred = performance.now();
      const before = kept.get(id);
      if (before) ({ shown, about, headRevision, goneRevision } = before);
      if (id) void newest.refresh();
    },
    close() {
      forget();
      kept.clear();
      id = '';
    },
    refresh: newest.refresh,
    blocksChanged() {
      kept.clear();
      if (id) void newest.refresh();
    },
    tick() {
      if (id && !newest.busy) void newest.refresh();
    },
    older: () =>
      turn(async () => {
        if (await addOlder()) return;
        // So much has come since the last look that the page lay elsewhere.
        await newest.refresh();
        await addOlder();
      }),
    newer: () =>
      turn(async () => {
        const anchor = shown.items.at(-1)?.id;
        const found = anchor && hasNewer(shown) ? await page({ anchor }) : undefined;
        if (found) shown = join(shown, found.items);
      }),
    async toNewest() {
      goThere = true;
      await newest.refresh();
    },
    async goTo(message) {
      if (shown.items.some((item) => item.id === message)) return;
      const found = await page({ anchor: message });
      if (found) shown = around(shown, found.items, found.offset);
      changed();
    },
    drop(message) {
      shown = without(shown, message);
      headRevision = '';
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
