// The people that the user doesn't want to read. The chat server keeps them; here is a copy.

import { tellFailure } from '../../../page/kit/failure.ts';
import { placesOfLastCard } from '../../../page/kit/name-card.ts';
import { toast } from '../../../page/kit/toast.ts';
import { t, tAny } from '../../../page/texts.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { isRecord } from '../../../shared/is-record.ts';
import { UserError } from '../../../shared/user-error.ts';
import { request } from '../ground/bridge.ts';
import { appState } from '../ground/state.ts';
import { identityOf } from './own-words.ts';

const REFRESH = 7000;
/** How long, at most, messages wait for the first list: a blocked person's would show for a moment. */
const TIMEOUT = 1000;

export interface BlockList {
  take(state: AppState): void;
  /** Changes whenever somebody was blocked or unblocked. */
  readonly revision: number;
  /** True for everybody until the first list is known, since anyone may turn out to be blocked. */
  has(peer: string): boolean;
  /** True only for people who are blocked for certain. */
  isBlocked(peer: string): boolean;
}

export async function contact(value: Readonly<Record<string, unknown>>): Promise<Readonly<Record<string, unknown>>> {
  const reply = await request('guest-contact', value).catch(() => undefined);
  if (reply?.ok) return reply;
  const { error, status } = reply ?? {};
  throw UserError.of(tAny(error || t('Kontakt momentan nicht erreichbar.')), status === undefined ? {} : { status });
}

/** Chats and accounts have one list, which can change in many places: each view with a copy hears of it. */
const CHANGED = 'tivora-block-changed';
type Blocked = CustomEvent<{ readonly peer: string; readonly value: boolean } | null>;

export async function blockPeer(peer: string, value: boolean): Promise<void> {
  await contact({ operation: 'block', peer, value });
  window.dispatchEvent(new CustomEvent(CHANGED, { detail: { peer, value } }));
}

/** Offers the way back at once: somebody who is blocked has no name on the page any more at which one could undo it. */
export function tellBlocked(name: string, unblock: () => Promise<unknown>): void {
  const undo = () => unblock().catch(tellFailure);
  toast(t('{name} ist blockiert.', { name }), {
    action: { label: t('Rückgängig'), run: undo, from: placesOfLastCard() },
  });
}

export function createBlockList(changed: () => void): BlockList {
  let blocked: ReadonlySet<string> = new Set();
  let isLoaded = false;
  let identity = '';
  let connected = false;
  let revision = 0;
  /** Counts how often somebody was blocked or unblocked on this page. */
  let changes = 0;
  /** How many of these changes the last list contains; undefined until the first one comes. */
  let changesInList: number | undefined;
  let asking = false;
  let refreshAgain = false;

  function replace(next: ReadonlySet<string>): void {
    const same = isLoaded && next.size === blocked.size && [...next].every((peer) => blocked.has(peer));
    isLoaded = true;
    if (same) return;
    blocked = next;
    revision++;
    changed();
  }

  async function refresh(): Promise<void> {
    const state = appState();
    if (!state?.connected || state.paused || state.chatDisabled || asking) return;
    // A hidden page needs no newer list. It needs the first one: the app learns from it whose messages are no news.
    if (changesInList !== undefined && document.hidden) return;
    asking = true;
    refreshAgain = false;
    const asked = [identity, changes].join();
    const answer = (next: ReadonlySet<string>, isNew = false) => {
      // Anyone who was blocked meanwhile is not in it yet, and another identity has another list.
      if (asked !== [identity, changes].join()) return;
      const before = revision;
      replace(next);
      if (!isNew) return;
      const elsewhere = changesInList === changes && revision !== before;
      changesInList = changes;
      // Somebody was blocked in another window or on another device, and nobody on this page has heard of it.
      if (elsewhere) window.dispatchEvent(new Event(CHANGED));
    };
    const timer = setTimeout(() => answer(blocked), TIMEOUT);
    try {
      const { items } = await contact({ operation: 'blocked' });
      answer(new Set((Array.isArray(items) ? items : []).filter(isRecord).map(({ target }) => String(target))), true);
    } catch {
      // The known list stays until a later request is answered.
      answer(blocked);
    }
    clearTimeout(timer);
    asking = false;
    if (!isLoaded || refreshAgain) void refresh();
  }

  setInterval(() => void refresh(), REFRESH);
  window.addEventListener('focus', () => void refresh());
  window.addEventListener(CHANGED, (event) => {
    changes++;
    const { detail } = event as Blocked;
    if (detail) {
      const next = new Set(blocked);
      if (detail.value) next.add(detail.peer);
      else next.delete(detail.peer);
      replace(next);
    }
    refreshAgain = asking;
    void refresh();
  });

  return {
    take(state) {
      const next = identityOf(state);
      if (next !== identity) {
        identity = next;
        blocked = new Set();
        isLoaded = false;
        changesInList = undefined;
        revision++;
      }
      const back = state.connected && !connected;
      connected = state.connected;
      if (back || !isLoaded) void refresh();
    },
    get revision() {
      return revision;
    },
    has: (peer) => (asking && !isLoaded) || blocked.has(peer),
    isBlocked: (peer) => blocked.has(peer),
  };
}
