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
/** While the first list is asked for, nobody is read: a blocked person would show for a moment. Not longer than this. */
const TIMEOUT = 1000;

export interface BlockList {
  take(state: AppState): void;
  /** Changes whenever somebody was blocked or unblocked. */
  readonly revision: number;
  /** Also anyone who may turn out to be blocked: nobody is read before that is known. */
  has(peer: string): boolean;
  /** Only those who are blocked for certain. */
  isBlocked(peer: string): boolean;
}

export async function contact(value: Readonly<Record<string, unknown>>): Promise<Readonly<Record<string, unknown>>> {
  const reply = await request('guest-contact', value).catch(() => undefined);
  if (!reply?.ok) throw UserError.of(tAny(reply?.error || t('Kontakt momentan nicht erreichbar.')));
  return reply;
}

/** Chats and accounts have one list, which can change in many places: each view with a copy hears of it. */
const CHANGED = 'tivora-block-changed';
type Blocked = CustomEvent<{ readonly peer: string; readonly value: boolean } | null>;

export async function blockPeer(peer: string, value: boolean): Promise<void> {
  await contact({ operation: 'block', peer, value });
  window.dispatchEvent(new CustomEvent(CHANGED, { detail: { peer, value } }));
}

/** With the way back: anyone who is blocked leaves no name on the page at which one could take it back. */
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
  /** Somebody was blocked or unblocked on this page. */
  let changes = 0;
  /** So many of them are in the last list that came; nothing before the first one. */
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
    // The app asks by this page alone whose messages are no news: hidden since its start, too, it has to know them.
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
      // In another window, or on another device: nobody on this page has heard of it.
      if (elsewhere) window.dispatchEvent(new Event(CHANGED));
    };
    const timer = setTimeout(() => answer(blocked), TIMEOUT);
    try {
      const { items } = await contact({ operation: 'blocked' });
      answer(new Set((Array.isArray(items) ? items : []).filter(isRecord).map(({ target }) => String(target))), true);
    } catch {
      // The next one tells.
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
