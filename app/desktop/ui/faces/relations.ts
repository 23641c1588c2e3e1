// Being friends with somebody, or not hearing from them any more.
import type { FriendshipOperation } from '../../../shared/people/people-actions.ts';
import { askPeople } from './ask-people.ts';

/** What lists friends may lie below the dialogue in which that happens. */
const CHANGED = 'tivora-relations-changed';
export const whenRelationsChange = (run: () => void, signal?: AbortSignal): void =>
  window.addEventListener(CHANGED, run, signal ? { signal } : {});

export async function befriend(user: string, operation: FriendshipOperation): Promise<void> {
  await askPeople('friendship', { user, operation });
  window.dispatchEvent(new Event(CHANGED));
}

/** They fall silent everywhere at once: the chats read their list anew. */
export async function blockMember(username: string, value: boolean): Promise<void> {
  await askPeople('block', { username, value });
  window.dispatchEvent(new Event('tivora-block-changed'));
  window.dispatchEvent(new Event(CHANGED));
}
