// Being friends with somebody, or not hearing from them any more.
import type { FriendshipOperation } from '../../../shared/people/people-actions.ts';
import { askPeople } from './ask-people.ts';

export const befriend = (user: string, operation: FriendshipOperation): Promise<object> =>
  askPeople('friendship', { user, operation });

/** They fall silent everywhere at once: the chats read their list anew. */
export async function blockMember(username: string, value: boolean): Promise<void> {
  await askPeople('block', { username, value });
  window.dispatchEvent(new Event('tivora-block-changed'));
}
