// What can be asked of the Second Layer by people who look for something there, or for somebody.

import type { Traits } from '../action-traits.ts';
import type { PersonBadges } from '../membership/badges.ts';
import type { ContentType, LayerContent } from './layer-contents.ts';
import type { RatedKind, RatingSummary, WrittenReview } from './ratings.ts';

/** A found comment has its own text, author and time, with the id, layer and title of the item that it stands under. */
export interface SearchHit extends LayerContent {
  readonly comment?: string;
}

interface ResultPage<Item = LayerContent> {
  readonly items: readonly Item[];
  readonly more: boolean;
}

type RatedTarget = { readonly kind: RatedKind; readonly target: string };

export interface MeetingActions {
  /** Finds items with every word somewhere in title, text or quote, whatever its case: 30 a page. */
  search: {
    in: {
      readonly query: string;
      readonly type: 'all' | 'comment' | ContentType;
      readonly sort: 'new' | 'activity';
      readonly offset: number;
      /** Without a layer, all layers are searched. */
      readonly layer?: string;
      /** Unix seconds; 0 for any time. */
      readonly since?: number;
    };
    out: ResultPage<SearchHit>;
  };
  /** The items that the reader has kept, the latest first, 30 a page. */
  bookmarks: { in: { readonly offset?: number }; out: ResultPage };
  blocked: {
    in: object;
    out: {
      readonly users: readonly { readonly id: string; readonly username: string }[];
      /** Guests have the ids that they have in chats. Older servers don't tell of guests. */
      readonly guests?: readonly { readonly id: string; readonly name: string }[];
    };
  };
  /** Guests are blocked where they are met, in the chats: there is no name at which one could take that back. */
  block: {
    in: { readonly username: string; readonly value: boolean } | { readonly guest: string; readonly value: false };
    out: object;
  };
  /** Who is at this page now, and lets others see it. */
  people: {
    in: { readonly layer: string };
    out: {
      readonly people: readonly (PersonBadges & {
        readonly user: string;
        readonly username: string;
        readonly place: 'website' | 'layer';
      })[];
    };
  };
  'rating-get': {
    in: RatedTarget;
    out: {
      readonly rating: RatingSummary;
      readonly canRate: boolean;
      readonly review: WrittenReview | null;
      readonly public: boolean;
    };
  };
  /** A rating takes the place of the member's last one; no values at all withdraw it. */
  'rating-set': {
    in: RatedTarget & {
      /** Stars by criterion, 1 to 5. */
      readonly values: Readonly<Record<string, number>>;
      /**
       * The stars that the author had in view: those that they left alone stay as another device has set them since.
       */
      readonly before?: Readonly<Record<string, number>>;
      readonly review?: Omit<WrittenReview, 'id'>;
      /**
       * The `reviewHash` of what the author had in view. If it has changed on another device since, the words are
       * refused with 409; without this they take its place.
       */
      readonly since?: string;
    };
    out: { readonly rating: RatingSummary; readonly review: WrittenReview | null };
  };
  /** Takes one notification, or up to as many as come at a time. */
  'notification-read': { in: { readonly id: string } | { readonly ids: readonly string[] }; out: object };
}

export const MEETING_ACTIONS = {
  search: { for: 'anybody', again: true },
  bookmarks: { for: 'member', again: true },
  blocked: { for: 'member', again: true },
  block: { for: 'member' },
  people: { for: 'member', again: true },
  'rating-get': { for: 'anybody', again: true },
  'rating-set': { for: 'member', openly: true },
  'notification-read': { for: 'member' },
} satisfies Traits<MeetingActions>;
