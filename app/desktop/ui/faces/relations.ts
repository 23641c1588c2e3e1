// Being friends with somebody, or not hearing from them any more.
import type { FriendshipOperation } from '../../../shared/people/people-actions.ts';
import { askServer } from '../ground/ask-server.ts';
import { appState } from '../ground/state.ts';
import { askPeople } from './ask-people.ts';

const CHANGED = 'tivora-relations-changed';
const tell = (other: string) => window.dispatchEvent(new CustomEvent(CHANGED, { detail: other }));

/** For lists of friends below the dialogue in which a friendship changes. `other` is an account's id, or its name. */
export const whenRelationsChange = (run: (other: string) => void, signal?: AbortSignal): void =>
  window.addEventListener(CHANGED, (event) => run((event as CustomEvent<string>).detail), signal ? { signal } : {});

export async function befriend(user: string, operation: FriendshipOperation): Promise<void> {
  await askPeople('friendship', { user, operation });
  tell(user);
}

/** Anyone who sees on their profile that somebody said yes needs no notice of it any more. */
export async function readFriendship(friend: string): Promise<void> {
  const { unread = 0, unreadInLayers = 0 } = appState()?.layers ?? {};
  if (unread === unreadInLayers) return;
  const { items } = await askServer('notifications', {});
  const told = items.filter(({ kind, actor, seen }) => kind === 'friends' && actor === friend && !seen);
  for (const { id } of told) await askServer('notification-read', { id });
}

/** Holds everywhere at once, because the chats read their list of blocked people anew. */
export async function blockMember(username: string, value: boolean): Promise<void> {
  await askPeople('block', { username, value });
  window.dispatchEvent(new Event('tivora-block-changed'));
  tell(username);
}

/** For the list of blocked people: in the chats, a blocked guest's name stands nowhere any more. */
export async function unblockGuest(guest: string): Promise<void> {
  await askPeople('block', { guest, value: false });
  window.dispatchEvent(new Event('tivora-block-changed'));
}
