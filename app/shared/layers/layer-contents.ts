// What people publish in a Second Layer, as its readers get it. Times are Unix seconds, lengths UTF-16 code units.
import type { LevelMark } from '../levels/levels.ts';
import type { Organization, PersonBadges } from '../membership/badges.ts';
import type { RatingSummary } from './ratings.ts';
import type { MODULES } from './second-layer.ts';

export type ContentType = 'post' | 'review' | 'image' | 'video';
export type LayerModule = (typeof MODULES)[number];

export const TITLE_LENGTH = 200;
export const CAPTION_LENGTH = 5000;
export const COMMENT_LENGTH = 5000;
/** How many comments come at a time. */
export const COMMENT_PAGE = 50;

/** A stored file; `mediaURL` of the page bridge shows it. */
export interface MediaFile {
  readonly id: string;
  readonly mime: string;
  readonly kind: 'image' | 'video' | 'audio' | 'document';
  readonly name: string;
  readonly size: number;
  /**
   * The size in which it is shown, in pixels, so that a picture has its place before it loads. Some files don't tell.
   */
  readonly width?: number;
  readonly height?: number;
}

/** The reader's own marks: nobody else learns of them. */
export interface ContentMarks {
  readonly bookmark: boolean;
  readonly follow: boolean;
  readonly muted: boolean;
}

/** A published item, with the badges of its author. */
export interface LayerContent extends PersonBadges {
  readonly id: string;
  readonly layer: string;
  readonly layerTitle: string;
  readonly type: ContentType;
  readonly title: string;
  readonly body: string;
  /** The stars of a review, 1 to 5. */
  readonly rating?: number;
  /** A passage that is quoted from the page. */
  readonly quote?: string;
  readonly author: string;
  readonly username: string;
  readonly created: number;
  /** When it was last changed; 0 when never. */
  readonly edited: number;
  readonly files: readonly MediaFile[];
  /** What people think of it, and of its author. */
  readonly stars?: RatingSummary;
  readonly authorStars?: RatingSummary;
  readonly commentsCount: number;
  readonly actions: ContentMarks;
  /** The reader wrote it, and may delete it. */
  readonly canDelete: boolean;
}

export interface LayerComment extends PersonBadges {
  readonly id: string;
  /** The comment that it answers. */
  readonly parent: string | null;
  /** Absent once it is deleted. */
  readonly username?: string;
  readonly author?: string;
  readonly created: number;
  readonly edited: number;
  readonly moderatorRole: boolean;
  readonly body: string;
  /** A deleted comment keeps its place in the discussion, without name and text. */
  readonly deleted: boolean;
  readonly mine: boolean;
}

export interface Discussion extends LayerContent {
  /** Pictures and videos of the gallery that belong to a post. */
  readonly attachments: readonly LayerContent[];
  /** One page of comments, the oldest first. */
  readonly comments: readonly LayerComment[];
  readonly commentsMore: boolean;
  /** Where the first of these comments stands in the whole discussion. */
  readonly commentsOffset: number;
}

/** How a reader arranged the board. */
export interface LayerLayout {
  /** All six modules, in the order in which they stand. */
  readonly order: readonly LayerModule[];
  readonly hidden: readonly LayerModule[];
  /** The only module to show. */
  readonly focus?: LayerModule | '';
  readonly sizes?: { readonly [Module in LayerModule]?: TileSize };
}

export interface TileSize {
  /** Columns, 3 to 12. */
  readonly span: number;
  /** Pixels, 220 to 1,600. */
  readonly height: number;
}

/** Whose picture is wanted: by account, or else by name. */
export interface AvatarTarget {
  readonly user?: string;
  readonly username?: string;
  // These two stand beside the name from the start, where they are known.
  readonly organization?: Organization | null;
  readonly verifiedMembership?: PersonBadges['verifiedMembership'] | null;
}

/** Where somebody is at this moment, as far as they let others see it. */
export interface PublicPresence {
  readonly online: boolean;
  readonly website: boolean;
  readonly layer: boolean;
  readonly chat: boolean;
}

export interface AvatarRecord extends PersonBadges {
  readonly id: string;
  readonly username: string;
  readonly displayName: string;
  /** The file of the picture, or empty. */
  readonly avatar: string;
  readonly progress: LevelMark;
  /** Only there for people who show it. */
  readonly presence?: PublicPresence;
}
