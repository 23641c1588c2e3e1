import { tAny } from '../../../page/texts.ts';
import type {
  Conversation,
  ConversationHead,
  ConversationMember,
} from '../../../shared/conversations/conversations.ts';

type Named = Pick<ConversationHead, 'type' | 'name'> & Pick<Conversation, 'members'>;

export const othersIn = (members: readonly ConversationMember[], own: string | undefined): ConversationMember[] =>
  members.filter(({ username }) => username !== own);

/** A private conversation is called by its other member. */
export function conversationName({ type, name, members }: Named, own: string | undefined): string {
  const others = othersIn(members, own).map(({ username }) => username);
  return type === 'dm' ? others.join(', ') || tAny(name) : name;
}
