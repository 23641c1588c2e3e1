// What can be asked about private and group conversations.
import type { Traits } from '../action-traits.ts';
import type {
  Conversation,
  ConversationHead,
  ConversationMember,
  ConversationMessage,
  MessageHit,
} from './conversations.ts';

export type ConversationOperation =
  /** Of the invited. */
  | { readonly operation: 'accept' | 'decline' }
  /** Of every member. */
  | { readonly operation: 'leave' }
  | { readonly operation: 'mute'; readonly value: boolean }
  /** Of who leads the group. */
  | { readonly operation: 'invite' | 'remove' | 'transfer'; readonly username: string }
  | { readonly operation: 'rename'; readonly name: string };

export interface MessagePage {
  /** Oldest first. Absent while nothing has changed. */
  readonly items?: readonly ConversationMessage[];
  /** There are older ones. */
  readonly more?: boolean;
  /** Of the page around an anchor: how many messages are newer than it. */
  readonly offset?: number;
  readonly notModified?: true;
  /** Another one after every change among the newest. */
  readonly headRevision: string;
  /** Another one whenever messages have gone, or come back, however old they are. */
  readonly goneRevision?: string;
  readonly conversation: ConversationHead;
  readonly members: readonly ConversationMember[];
}

export interface ConversationActions {
  /** All of the reader's, the latest activity first. */
  conversations: { in: object; out: { readonly items: readonly Conversation[] } };
  /** Two people have one private conversation, whoever begins it. */
  'conversation-create': {
    in:
      | { readonly type: 'dm'; readonly username: string }
      /** Sent again with the same `requestId`, it is one group. */
      | { readonly type: 'group'; readonly name: string; readonly requestId?: string };
    out: { readonly id: string };
  };
  'conversation-manage': { in: { readonly conversation: string } & ConversationOperation; out: object };
  /** The newest page, or what one of the fields says. */
  messages: {
    in: {
      readonly conversation: string;
      /** The newest page, unless it is still the one of this revision. */
      readonly headRevision?: string;
      /** How many of the newest to pass over. */
      readonly offset?: number;
      /** The page around this message. */
      readonly anchor?: string;
    };
    out: MessagePage;
  };
  /** Sent again with the same `requestId`, it is there once. */
  'message-send': {
    in: {
      readonly conversation: string;
      readonly body: string;
      readonly files: readonly string[];
      readonly requestId?: string;
    };
    /** Its place among the others. */
    out: { readonly sequence?: number };
  };
  /** For everybody, with its files. */
  'message-delete': { in: { readonly conversation: string; readonly id: string }; out: object };
  /** Up to the newest message that this sign-in was given. */
  'conversation-read': { in: { readonly conversation: string }; out: object };
  /** Any part of a text, whatever its case: the newest first, 50 a page. */
  'message-search': {
    in: { readonly query: string; readonly offset: number };
    out: { readonly items: readonly MessageHit[]; readonly more: boolean };
  };
}

export const CONVERSATION_ACTIONS = {
  conversations: { for: 'member', again: true },
  'conversation-create': { for: 'member' },
  'conversation-manage': { for: 'member' },
  messages: { for: 'member', again: true },
  'message-send': { for: 'member' },
  'message-delete': { for: 'member' },
  'conversation-read': { for: 'member' },
  'message-search': { for: 'member', again: true },
} satisfies Traits<ConversationActions>;
