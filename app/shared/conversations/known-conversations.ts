// What an app knows of its member's conversations. Somebody may have thousands: the list comes in parts, and those that an
// app has already don't come again.
import type { ConversationActions, ConversationPart, ConversationsInParts } from './conversation-actions.ts';
import type { Conversation } from './conversations.ts';

export interface KnownConversations {
  readonly parts: readonly ConversationPart[];
  /** The latest activity comes first. What hasn't changed stays the very same object: a conversation, or all of them. */
  readonly items: readonly Conversation[];
  /** Others are still to come, for whoever asks on. */
  readonly more: boolean;
}
type Answer = ConversationActions['conversations']['out'];

export const NOTHING_KNOWN: KnownConversations = { parts: [], items: [], more: false };

/** What an app says of them when it asks for news. */
export const revisionsOf = ({ parts }: KnownConversations): readonly string[] => parts.map(({ revision }) => revision);

/** A server of the last release answers with the whole list. */
const inParts = (answer: Answer): ConversationsInParts =>
  'items' in answer ? { parts: [{ revision: '', items: answer.items }] } : answer;

export function withAnswer(before: KnownConversations, answer: Answer): KnownConversations {
  const { parts, more = false } = inParts(answer);
  if (!parts) return { ...before, more };
  const partsBefore = new Map(before.parts.map((part) => [part.revision, part]));
  const itemsBefore = new Map(before.items.map((item) => [item.id, item]));
  const asBefore = (item: Conversation) => {
    const known = itemsBefore.get(item.id);
    return known && JSON.stringify(known) === JSON.stringify(item) ? known : item;
  };
  const now = parts.flatMap((part) =>
    typeof part === 'string' ? (partsBefore.get(part) ?? []) : { ...part, items: part.items.map(asBefore) },
  );
  const items = now.flatMap((part) => part.items);
  const isSame = items.length === before.items.length && items.every((item, index) => item === before.items[index]);
  if (!more) return { parts: now, items: isSame ? before.items : items, more };
  // All else stays as it was known until it has come, too.
  const given = new Set(items.map(({ id }) => id));
  return {
    parts: [...now, ...before.parts.filter((part) => !now.includes(part))],
    items: [...items, ...before.items.filter(({ id }) => !given.has(id))],
    more,
  };
}
