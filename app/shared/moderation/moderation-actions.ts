// What can be asked about reports, and about who may tidy up.
import type { ShareKind } from '../addresses/share-target.ts';
import type { Traits } from '../server-actions.ts';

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

/** `user` is who has no such role. */
export type Role = 'owner' | 'admin' | 'moderator' | 'user';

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
}

export const MODERATION_ACTIONS = {
  'content-report': { for: 'member', openly: true },
  'profile-report': { for: 'member', openly: true },
  'moderation-status': { for: 'member', again: true },
} satisfies Traits<ModerationActions>;
