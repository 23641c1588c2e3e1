// What can be asked about people: their profiles and timelines, and who is whose friend.

import type { Traits } from '../action-traits.ts';
import type { ShareKind } from '../addresses/share-target.ts';
import type { PublicPresence } from '../layers/layer-contents.ts';
import type { PersonBadges } from '../membership/badges.ts';
import type {
  Audience,
  ProfileChanges,
  ProfileComment,
  ProfileContribution,
  ProfilePost,
  ProfileRecord,
  Relationship,
} from './profile.ts';

interface ResultPage<Item> {
  readonly items: readonly Item[];
  readonly more: boolean;
}

/** Names a person by one of these three. */
export interface ProfileTarget {
  readonly self?: boolean;
  readonly user?: string;
  /** Small letters and capitals count the same. */
  readonly username?: string;
}

/** Asks for one page of a list on somebody's profile. */
interface ListOf {
  readonly user: string;
  /** How many entries were given before. */
  readonly offset: number;
  /** Asks for exactly what a stranger gets. */
  readonly preview?: boolean;
}

export interface Person extends PersonBadges {
  readonly id: string;
  readonly username: string;
}

export interface Friendship extends Person {
  readonly relationship: Exclude<Relationship, 'blocked' | ''>;
}
export type FriendshipOperation = 'request' | 'accept' | 'decline' | 'cancel' | 'remove';

export interface OnlineFriend extends Person {
  readonly presence: PublicPresence;
  readonly activity: readonly {
    readonly place: 'layer' | 'chat' | 'website';
    readonly title: string;
    readonly url: string;
  }[];
}

export interface PeopleActions {
  'profile-get': {
    in: ProfileTarget & { readonly preview?: boolean };
    out: { readonly profile: ProfileRecord };
  };
  /** The newest posts come first, 20 a page. With `item` the first page reaches down to that post. */
  'profile-posts': {
    in: ListOf & { readonly media?: 'image' | 'video' | ''; readonly item?: string };
    out: ResultPage<ProfilePost>;
  };
  /** Friends come in the order of their names, 50 a page. */
  'profile-friends': { in: ListOf; out: ResultPage<Person> & { readonly private?: true } };
  /** The newest contributions come first, 50 a page. */
  'profile-contributions': { in: ListOf; out: ResultPage<ProfileContribution> };
  /**
   * Saves all settings, or none. `since` is the `versionOf` the settings that they were made from: if those have
   * changed, it is refused with 409.
   */
  'profile-save': { in: { readonly profile: ProfileChanges; readonly since?: string }; out: object };

  /**
   * A new post that is sent again with the same `requestId` is there once, as it was sent last. Without one, the same
   * text and files within two minutes are the same post.
   */
  'profile-post-save': {
    in: {
      /** The post that changes; a new one has no id yet. */
      readonly id?: string;
      readonly body: string;
      readonly audience: Audience;
      readonly files: readonly string[];
      readonly requestId?: string;
      /**
       * The `versionOf` the audience, text and files that the author had in view: if they have changed, it is refused
       * with 409.
       */
      readonly since?: string;
    };
    out: { readonly id: string };
  };
  /** Deletes a post with its comments and files. */
  'profile-post-delete': { in: { readonly id: string }; out: object };
  /** Shares in the own timeline what everybody may see. Sent again, it is there once, as a post is. */
  'profile-share': {
    in: {
      readonly kind: ShareKind;
      readonly target: string;
      readonly body: string;
      readonly audience: Audience;
      readonly requestId: string;
    };
    out: { readonly id: string };
  };

  /** The oldest comments come first, 50 a page. */
  'profile-comments': {
    in: { readonly post: string; readonly offset: number; readonly preview?: boolean };
    out: ResultPage<ProfileComment>;
  };
  /** A comment that is sent again is there once, as in a Second Layer's discussions. */
  'profile-comment': {
    in: { readonly post: string; readonly body: string; readonly asModerator: boolean; readonly requestId?: string };
    out: { readonly id: string };
  };
  'profile-comment-edit': {
    /** `since` means the same as in a Second Layer's discussions. */
    in: { readonly id: string; readonly body: string; readonly since?: string };
    out: object;
  };
  'profile-comment-delete': { in: { readonly id: string }; out: object };

  /**
   * People who asked the member come first, then those whom the member asked, then the friends; each by name, 50 a
   * page.
   */
  friendships: { in: { readonly offset: number }; out: ResultPage<Friendship> };
  friendship: { in: { readonly user: string; readonly operation: FriendshipOperation }; out: object };
  /** Friends who let others see that they are online: at most 100. */
  'friends-online': { in: object; out: ResultPage<OnlineFriend> };

  'release-mail-get': { in: object; out: { readonly enabled: boolean } };
  'release-mail-set': { in: { readonly enabled: boolean }; out: object };
}

export const PEOPLE_ACTIONS = {
  'profile-get': { for: 'anybody', again: true },
  'profile-posts': { for: 'anybody', again: true },
  'profile-friends': { for: 'anybody', again: true },
  'profile-contributions': { for: 'anybody', again: true },
  'profile-save': { for: 'member', openly: true },
  'profile-post-save': { for: 'member', openly: true, writes: true },
  'profile-post-delete': { for: 'member', openly: true },
  'profile-share': { for: 'member', openly: true, writes: true },
  'profile-comments': { for: 'anybody', again: true },
  'profile-comment': { for: 'member', openly: true, writes: true },
  'profile-comment-edit': { for: 'member', openly: true, writes: true },
  'profile-comment-delete': { for: 'member', openly: true },
  friendships: { for: 'member', again: true },
  friendship: { for: 'member' },
  'friends-online': { for: 'member', again: true },
  'release-mail-get': { for: 'member', again: true },
  'release-mail-set': { for: 'member' },
} satisfies Traits<PeopleActions>;
