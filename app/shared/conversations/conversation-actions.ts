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
  /** Invited people may do this. */
  | { readonly operation: 'accept' | 'decline' }
  /** Every member may do these two. */
  | { readonly operation: 'leave' }
  | { readonly operation: 'mute'; readonly value: boolean }
  /** Whoever leads the group may do these two. */
  | { readonly operation: 'invite' | 'remove' | 'transfer'; readonly username: string }
  | { readonly operation: 'rename'; readonly name: string };

export interface MessagePage {
  /** The oldest messages come first. Absent while nothing has changed. */
  readonly items?: readonly ConversationMessage[];
  /** There are older messages. */
  readonly more?: boolean;
  /** How many messages are newer than the page, where it was asked for by an anchor. */
  readonly offset?: number;
  readonly notModified?: true;
  /** Changes with every change among the newest messages. */
  readonly headRevision: string;
  /** Changes whenever messages have gone, or come back, however old they are. */
  readonly goneRevision?: string;
  readonly conversation: ConversationHead;
  readonly members: readonly ConversationMember[];
}

/** Some conversations that stand together in the list of all. */
export interface ConversationPart {
  /** Changes with everything that the part tells. */
  readonly revision: string;
  readonly items: readonly Conversation[];
}

export interface ConversationsInParts {
  /** In their order. Of those that the app knows, only the revision comes. Absent while nothing has changed. */
  readonly parts?: readonly (ConversationPart | string)[];
  /** Others come after these: the app asks on for them. */
  readonly more?: true;
}

export interface ConversationActions {
  /**
   * All conversations of the reader, the latest activity first: in one piece, or in parts where an app names the revisions
   * of those that it has. `most` is for how many characters, more or less.
   */
  conversations: {
    in: { readonly known?: readonly string[]; readonly most?: number };
    out: { readonly items: readonly Conversation[] } | ConversationsInParts;
  };
  /** Two people have one private conversation, whoever begins it. */
  'conversation-create': {
    in:
      | { readonly type: 'dm'; readonly username: string }
      /** A group that is asked for again with the same `requestId` is made once. */
      | { readonly type: 'group'; readonly name: string; readonly requestId?: string };
    out: { readonly id: string };
  };
  'conversation-manage': { in: { readonly conversation: string } & ConversationOperation; out: object };
  /** Answers with the newest page, or with what one of the fields says. */
  messages: {
    in: {
      readonly conversation: string;
      /** Asks for the newest page, unless it is still the one of this revision. */
      readonly headRevision?: string;
      /** How many of the newest messages to pass over: older apps turn their pages by it. */
      readonly offset?: number;
      /**
       * Asks for the page before or after this place. What can't be read is passed over: somebody who is blocked may have
       * written thousands of messages.
       */
      readonly before?: number;
      readonly after?: number;
      /** Asks for the page around this message. */
      readonly anchor?: string;
    };
    out: MessagePage;
  };
  /** A message that is sent again with the same `requestId` is there once. */
  'message-send': {
    in: {
      readonly conversation: string;
      readonly body: string;
      readonly files: readonly string[];
      readonly requestId?: string;
    };
    /** The message's place among the others. */
    out: { readonly sequence?: number };
  };
  /** Deletes a message for everybody, with its files. */
  'message-delete': { in: { readonly conversation: string; readonly id: string }; out: object };
  /** Marks all messages as read, up to the newest that this sign-in was given. */
  'conversation-read': { in: { readonly conversation: string }; out: object };
  /** Finds any part of a text, whatever its case: the newest messages first, 50 a page. */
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
  'message-send': { for: 'member', writes: true },
  'message-delete': { for: 'member' },
  'conversation-read': { for: 'member' },
  'message-search': { for: 'member', again: true },
} satisfies Traits<ConversationActions>;
