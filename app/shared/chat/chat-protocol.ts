// The messages between the app and a chat server: JSON objects with a `type`, the same over a WebSocket
// (one text frame each) and over HTTP (see chat-exchange.ts). Both sides ignore a type they don't know.
import { isRecord } from '../is-record.ts';
import type { PersonBadges } from '../membership/badges.ts';
import { isServerId } from '../server-ids.ts';
import type { SyncPayload } from './sync-contexts.ts';

/** How many characters a chat name and a message's text may have. */
export const NAME_LENGTH = 24;
export const TEXT_LENGTH = 2000;
/** How many rooms one connection may be in, and how many messages a room keeps. */
export const JOINED_ROOMS = 400;
export const KEPT_MESSAGES = 300;

/** Somebody who can be contacted: a guest (`g:`) or an account (`u:`). */
export const isPeer = (value: unknown): value is string =>
  typeof value === 'string' && /^[gu]:[0-9a-f]{32}$/.test(value);

export interface ChatMessage extends PersonBadges {
  readonly id: string;
  readonly room: string;
  /** The `welcome` id of the connection that wrote it. */
  readonly sender: string;
  readonly name: string;
  readonly text: string;
  /** The server's time of receipt, in milliseconds. */
  readonly at: number;
  /** The id of the request that brought the message: by it, its author's apps know their own words. */
  readonly requestId?: string;

  // These fields are what the product server may add.
  readonly accountId?: string;
  /** `g:` and 32 hexadecimal digits; without it a guest is addressed as `g:` and `sender`. */
  readonly guestId?: string;
  /** An inactive guest takes no further part; the messages stay. */
  readonly guestState?: 'inactive';
  readonly guestStatus?: string;
  /** Lets a reader without an account delete a message of their own. */
  readonly ownerProof?: string;
}

/** The name under which the block list knows a message's author. */
export const peerOf = ({ guestId, accountId, sender }: ChatMessage): string =>
  guestId ?? (isServerId(accountId) ? `u:${accountId}` : `g:${sender}`);

/** The last moment that dates can name: a page fails over a later one, and stands still from then on. */
const LAST_MOMENT = 8_640_000_000_000_000;

export function isChatMessage(value: unknown): value is ChatMessage {
  if (!isRecord(value)) return false;
  const { id, room, sender, name, text, at } = value;
  return (
    [id, room, sender].every((each) => typeof each === 'string') &&
    typeof name === 'string' &&
    name.length <= NAME_LENGTH &&
    typeof text === 'string' &&
    text.length <= TEXT_LENGTH &&
    typeof at === 'number' &&
    Math.abs(at) <= LAST_MOMENT
  );
}

/** Who is in a room, as the participants dialogue shows it. */
export interface ParticipantList {
  readonly members: readonly Participant[];
  readonly total: number;
  readonly guests: number;
  /** How many people `total` counts beside those in the list. */
  readonly unlisted: number;
  /** In whole seconds, unlike every other time here. */
  readonly checkedAt: number;
}

export interface Participant extends PersonBadges {
  /** An account's id; null where the server knows none. */
  readonly id: string | null;
  readonly username: string;
  readonly guest: boolean;
  readonly guestId?: string;
  readonly fields: Readonly<Partial<Record<ProfileFact, string>>>;

  // These fields are for signed-in readers.
  readonly mine?: boolean;
  readonly relationship?: string;
  readonly canRequest?: boolean;
  readonly canMessage?: boolean;
}

export type ProfileFact =
  | 'displayName'
  | 'bio'
  | 'firstName'
  | 'lastName'
  | 'birthDate'
  | 'city'
  | 'country'
  | 'work'
  | 'education'
  | 'website'
  | 'interests'
  | 'languages'
  | 'contactEmail'
  | 'socialLink';

/** The page that an author is on. */
export interface ChatContext {
  readonly url: string;
  readonly title?: string;
}

export type ClientMessage =
  /** The first message of every connection. */
  | { readonly type: 'profile'; readonly name: string }
  /** Replaces the rooms that the connection is in. */
  | SyncPayload
  | { readonly type: 'history'; readonly room: string }
  /** A message that is sent again with the same `requestId` stands there once. */
  | {
      readonly type: 'chat';
      readonly room: string;
      readonly text: string;
      readonly context?: ChatContext;
      readonly requestId?: string;
    }
  /** Asks who is in the room. Over HTTP without `requestId`: there the answer is the reply itself. */
  | { readonly type: 'participants'; readonly room: string; readonly requestId?: string }
  // These two go only over HTTP, where the reply answers them.
  | { readonly type: 'message-delete'; readonly id: string; readonly room: string }
  | GuestContact;

export type GuestContact = { readonly type: 'guest-contact' } & (
  | { readonly operation: 'info'; readonly peer: string }
  | { readonly operation: 'block'; readonly peer: string; readonly value: boolean }
  /** `known` is the hash of the list that the app has. While that holds, it doesn't come again. */
  | { readonly operation: 'blocked'; readonly known?: string }
);

export type ServerMessage =
  /** Comes once, at the start. Only a connection that was opened with an account's token has `account`. */
  | { readonly type: 'welcome'; readonly id: string; readonly account?: unknown }
  | { readonly type: 'presence'; readonly room: string; readonly count: number }
  /** The oldest messages come first. `backlog` marks the answer to a "history" request. */
  | {
      readonly type: 'history';
      readonly room: string;
      readonly messages: readonly ChatMessage[];
      readonly backlog?: true;
    }
  | { readonly type: 'message'; readonly message: ChatMessage }
  | { readonly type: 'message-deleted'; readonly room: string; readonly id: string }
  | ({ readonly type: 'participants'; readonly requestId: string } & (ParticipantList | { readonly error: string }))
  | { readonly type: 'error'; readonly message: string };
