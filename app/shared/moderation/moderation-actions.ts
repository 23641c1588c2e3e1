// What can be asked about reports, and about who may tidy up.

import type { Traits } from '../action-traits.ts';
import type { ShareKind } from '../addresses/share-target.ts';
import { isAtLeast, type Role } from '../console/roles.ts';
import type { MediaFile } from '../layers/layer-contents.ts';
import { PUBLIC_KINDS, type PublicKind, partOf, rightTo } from './public-parts.ts';
import type { ReportCategory } from './report-reasons.ts';

/** How many characters the details of a report may have, without the blanks around them. */
export const REPORT_DETAILS = { least: 10, most: 2000 } as const;

/** What the app's own windows list, page by page. */
export const MODERATION_KINDS = [
  'content',
  'comment',
  'rating',
  'profile-post',
  'profile-comment',
  'profile-media',
] as const;
export type ModerationKind = (typeof MODERATION_KINDS)[number];
/** How many items `moderation-list` gives at once. */
export const MODERATION_PAGE = 25;

/** The Control Room also lists several kinds at once: each thing keeps its own, and stands there once. */
export const PUBLIC_VIEWS = ['all', 'image', 'video', ...PUBLIC_KINDS] as const;
export type PublicView = (typeof PUBLIC_VIEWS)[number];
export const SEARCH_LENGTH = 120;

/** Whether a role by itself allows somebody to remove such a thing. */
export const mayRemove = (role: Role, kind: ModerationKind, type?: string): boolean =>
  isAtLeast(role, rightTo(partOf(kind, type)) === undefined ? 'moderator' : 'admin');

export interface ModerationItem {
  readonly id: string;
  readonly title: string;
  readonly type: string;
  readonly username: string;
  /** Unix seconds; older ratings don't tell. */
  readonly created?: number;
}

interface ModerationPage {
  readonly items: readonly ModerationItem[];
  readonly more: boolean;
}

/** Times are Unix seconds. */
export interface PublicItem extends ModerationItem {
  readonly kind: PublicKind;
  readonly body: string;
  readonly bodyTruncated: boolean;
  /** Missing where a guest wrote it. */
  readonly publicAuthor?: { readonly id: string; readonly displayName: string; readonly username: string };
  /** Where it was published. */
  readonly context?: string;
  readonly url?: string;
  readonly ratings?: readonly { readonly label: string; readonly stars: number }[];
  /** The first files, 20 at most. */
  readonly files?: readonly MediaFile[];
  readonly moreFiles?: boolean;
  readonly deletion?: { readonly ready: boolean; readonly reason: string };
}

export interface PublicPage extends ModerationPage {
  readonly items: readonly PublicItem[];
  /** Leads to what comes after the last item; null where nothing does. */
  readonly nextCursor: string | null;
  readonly allowedKinds: readonly PublicView[];
  /** The list comes from an isolated copy of the service. */
  readonly preview?: boolean;
  readonly chatModeration: { readonly ready: boolean; readonly reason: string };
  /** What went wrong with this list. */
  readonly issues?: readonly string[];
}

interface Apps {
  readonly total: number;
  readonly versions: readonly { readonly label: string; readonly count: number }[];
}

interface Report {
  readonly category: ReportCategory;
  readonly details: string;
  /** A report that is sent again with the same id gets its first answer. */
  readonly requestId: string;
}
/** A `duplicate` is what the same account has reported before. */
interface ReportReply {
  readonly duplicate?: true;
}

export interface ModerationActions {
  'content-report': { in: Report & { readonly kind: ShareKind; readonly target: string }; out: ReportReply };
  'profile-report': { in: Report & { readonly user: string }; out: ReportReply };
  'moderation-status': {
    in: object;
    out: { readonly allowed: boolean; readonly role: Role; readonly administration: boolean };
  };
  'moderation-overview': {
    in: object;
    out: {
      readonly serverTime: number;
      readonly apps: Apps;
      readonly services: Readonly<
        Record<string, { readonly label: string; readonly reachable: boolean | null; readonly ms: number | null }>
      >;
      /** Missing before the first measurement. */
      readonly checkedAt?: number;
      /** What the server runs on. */
      readonly phpVersion: string;
      readonly requestMemoryBytes: number;
      readonly hostFreeBytes: number | null;
    };
  };
  /** Counts the apps that were there in the last minute. */
  'moderation-apps': { in: object; out: Apps & { readonly checkedAt: number } };
  /**
   * Lists public things, the newest first, 25 a page. The app's windows ask by `offset`, also for the ratings of one
   * thing. The Control Room asks by `cursor` and for more kinds, or for a single thing, and gets a `PublicPage`.
   */
  'moderation-list': {
    in:
      | {
          readonly kind: ModerationKind;
          readonly offset: number;
          readonly targetKind?: string;
          readonly target?: string;
        }
      | { readonly kind: PublicView; readonly cursor: string; readonly search: string }
      | { readonly kind: PublicView; readonly id: string };
    out: ModerationPage | PublicPage;
  };
  /** Deletes a thing for everybody, with its comments and files. */
  'moderation-delete': {
    in: { readonly kind: PublicKind; readonly id: string; readonly room?: string };
    out: { readonly deleted: true };
  };
}

/** Operators' actions are `locked`: the app's own windows ask for them, too, where nobody can show a second factor. */
const moderation = (label: string) =>
  ({ for: 'operator', from: 'moderator', label, category: 'moderation', locked: true }) as const;

export const MODERATION_ACTIONS = {
  'content-report': { for: 'member', openly: true },
  'profile-report': { for: 'member', openly: true },
  'moderation-status': { for: 'member', again: true },
  'moderation-overview': { for: 'moderator', again: true },
  'moderation-apps': { for: 'moderator', again: true },
  'moderation-list': { ...moderation('Öffentliche Inhalte ansehen'), again: true },
  'moderation-delete': moderation('Öffentliche Inhalte löschen'),
} satisfies Traits<ModerationActions>;
