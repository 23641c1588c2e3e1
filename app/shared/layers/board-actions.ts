// What can be asked of a Second Layer's board and its discussions.
import type { Traits } from '../action-traits.ts';
import type {
  AvatarRecord,
  AvatarTarget,
  ContentMarks,
  ContentType,
  Discussion,
  LayerContent,
  LayerLayout,
} from './layer-contents.ts';

export interface BoardActions {
  /** Lists the items of one type, 30 a page. */
  list: {
    in: {
      readonly layer: string;
      readonly type: ContentType;
      /** "new" begins with the newest item, "activity" with the one that was last written, changed or commented. */
      readonly sort?: 'new' | 'activity';
      readonly offset: number;
    };
    out: { readonly items: readonly LayerContent[]; readonly more: boolean };
  };
  /**
   * Reads one item, with the page of its comments on which `comment` stands. Without one that the reader sees there, the
   * page begins at `commentsOffset`.
   */
  get: {
    in: { readonly id: string; readonly commentsOffset?: number; readonly comment?: string };
    out: { readonly content: Discussion };
  };
  /**
   * A comment that is sent again with the same `requestId` is there once, with the newest text. Without one, the same
   * text at the same place within two minutes is the same comment.
   */
  comment: {
    in: {
      readonly content: string;
      readonly parent: string | null;
      readonly body: string;
      readonly asModerator: boolean;
      readonly requestId?: string;
    };
    /** `commentsOffset` leads to the page with the comment. */
    out: { readonly id: string; readonly commentsOffset: number };
  };
  'comment-edit': {
    in: {
      readonly id: string;
      readonly body: string;
      readonly asModerator: boolean;
      /**
       * The `versionOf` the text that the author had in view: if it has changed since, the edit is refused with 409.
       */
      readonly since?: string;
    };
    out: object;
  };
  'comment-delete': { in: { readonly id: string }; out: object };
  edge: {
    in: { readonly content: string; readonly kind: keyof ContentMarks; readonly value: boolean };
    out: { readonly actions: ContentMarks };
  };
  /** Keeps how the reader arranged the board. Null restores the default. */
  layout: { in: { readonly layer: string; readonly layout: LayerLayout | null }; out: object };
  /** The pictures of 1 to 100 people; those who aren't known are left out. */
  avatars: { in: { readonly targets: readonly AvatarTarget[] }; out: { readonly items: readonly AvatarRecord[] } };
}

export const BOARD_ACTIONS = {
  list: { for: 'anybody', again: true },
  get: { for: 'anybody', again: true },
  comment: { for: 'member', openly: true, writes: true },
  'comment-edit': { for: 'member', openly: true, writes: true },
  'comment-delete': { for: 'member', openly: true },
  edge: { for: 'member', openly: true },
  layout: { for: 'member', openly: true },
  avatars: { for: 'anybody', again: true },
} satisfies Traits<BoardActions>;

export interface UploadedFile {
  readonly file: string;
  readonly mime: string;
  readonly name: string;
  /** The gallery item that the file has become. */
  readonly content?: string;
  readonly draftId?: string;
}
