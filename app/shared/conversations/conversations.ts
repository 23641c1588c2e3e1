// Private and group conversations as their members get them. Times are Unix seconds, lengths UTF-16 code units.
import type { MediaFile, PublicPresence } from '../layers/layer-contents.ts';
import type { PersonBadges } from '../membership/badges.ts';

export const MESSAGE_LENGTH = 10_000;
export const MOST_FILES = 8;
export const GROUP_NAME_LENGTH = 100;
/** The most characters of conversations that an app may ask for at once. */
export const MOST_AT_ONCE = 1_000_000;
/** How many messages one page has. */
export const MESSAGE_PAGE = 50;

export interface ConversationMember extends PersonBadges {
  readonly user: string;
  readonly username: string;
  /** Invited people have yet to accept. */
  readonly status: 'active' | 'invited';
  /** Where the person is, as far as they let others see it. */
  readonly presence?: PublicPresence;
}

export interface ConversationHead {
  readonly id: string;
  readonly type: 'dm' | 'group';
  /** A group's name. For a private conversation, what to call it once nobody else is there. */
  readonly name: string;
  /** The reader wants no notifications from it. */
  readonly muted: boolean;
  /** The account that leads a group; empty in private ones. */
  readonly owner: string;
}

export interface Conversation extends ConversationHead {
  readonly members: readonly ConversationMember[];
  /** Whether the reader takes part, or has yet to accept. */
  readonly status: 'active' | 'invited';
  readonly unread: number;
  /** When something was last said there, or else when it began. */
  readonly activity: number;
}

export interface ConversationMessage extends PersonBadges {
  readonly id: string;
  readonly conversation: string;
  /** One more than that of the message before. */
  readonly sequence: number;
  /** Empty once it is deleted, as are name and text. */
  readonly author: string;
  readonly username: string;
  readonly created: number;
  readonly body: string;
  readonly files: readonly MediaFile[];
  /** The id of the request that brought the message. Only its author gets it: their apps know their own words by it. */
  readonly requestId?: string;
  /** A deleted message keeps its place, so that pages don't slip. */
  readonly deleted: boolean;
  readonly canDelete: boolean;
}

export interface MessageHit extends PersonBadges {
  readonly conversation: string;
  readonly id: string;
  readonly username: string;
  readonly body: string;
}
