// What can be asked about reports, and about who may tidy up.

import type { Traits } from '../action-traits.ts';
import type { ShareKind } from '../addresses/share-target.ts';
import { NAMED_RIGHTS } from '../console/rights.ts';
import { isAtLeast, type Role } from '../console/roles.ts';

export const REPORT_CATEGORIES = [
  'spam',
  'harassment',
  'hate',
  'violence',
  'sexual',
  'privacy',
  'copyright',
  'misinformation',
  'other',
] as const;
export type ReportCategory = (typeof REPORT_CATEGORIES)[number];
/** Characters, without the blanks around them. */
export const REPORT_DETAILS = { least: 10, most: 2000 } as const;

export const MODERATION_KINDS = [
  'content',
  'comment',
  'rating',
  'profile-post',
  'profile-comment',
  'profile-media',
] as const;
export type ModerationKind = (typeof MODERATION_KINDS)[number];
/** So many items `moderation-list` gives at once. */
export const MODERATION_PAGE = 25;

/** Moderators care for what is written; pictures, reviews and stars take a right of their own. */
export function rightToRemove(kind: ModerationKind, type?: string) {
  if (kind === 'rating' || type === 'review') return 'moderation-ratings';
  if (kind === 'profile-media' || (kind === 'content' && type !== 'post')) return 'moderation-media';
  return 'moderation-delete';
}
/** As far as the role tells. */
export function mayRemove(role: Role, kind: ModerationKind, type?: string): boolean {
  const right = rightToRemove(kind, type);
  return isAtLeast(role, right === 'moderation-delete' ? 'moderator' : NAMED_RIGHTS[right].from);
}

export interface ModerationItem {
  readonly id: string;
  readonly title: string;
  readonly type: string;
  readonly username: string;
  /** Unix seconds; older ratings don't tell. */
  readonly created?: number;
}

interface Apps {
  readonly total: number;
  readonly versions: readonly { readonly label: string; readonly count: number }[];
}

interface Report {
  readonly category: ReportCategory;
  readonly details: string;
  /** Sent again with the same one, it gets its first answer. */
  readonly requestId: string;
}
/** The same account reported the same thing before. */
interface Reported {
  readonly duplicate?: true;
}

export interface ModerationActions {
  'content-report': { in: Report & { readonly kind: ShareKind; readonly target: string }; out: Reported };
  'profile-report': { in: Report & { readonly user: string }; out: Reported };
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
  /** Of the last minute. */
  'moderation-apps': { in: object; out: Apps & { readonly checkedAt: number } };
  /** Public things, the newest first, 25 a page; or the ratings of one. */
  'moderation-list': {
    in: {
      readonly kind: ModerationKind;
      readonly offset: number;
      readonly targetKind?: string;
      readonly target?: string;
    };
    out: { readonly items: readonly ModerationItem[]; readonly more: boolean };
  };
  /** Gone for everybody, with its comments and files. */
  'moderation-delete': { in: { readonly kind: ModerationKind; readonly id: string }; out: object };
}

export const MODERATION_ACTIONS = {
  'content-report': { for: 'member', openly: true },
  'profile-report': { for: 'member', openly: true },
  'moderation-status': { for: 'member', again: true },
  'moderation-overview': { for: 'moderator', again: true },
  'moderation-apps': { for: 'moderator', again: true },
  'moderation-list': { for: 'moderator', again: true },
  // The app's own windows ask, too, where nobody can show a second factor.
  'moderation-delete': {
    for: 'operator',
    from: 'moderator',
    label: 'Öffentliche Inhalte löschen',
    category: 'moderation',
    locked: true,
  },
} satisfies Traits<ModerationActions>;
