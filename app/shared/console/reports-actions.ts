// What members report, with the preview that was kept for it, and what operators make of it.
import type { Traits } from '../action-traits.ts';
import type { PublicKind } from '../moderation/public-parts.ts';
import type { ReportCategory } from '../moderation/report-reasons.ts';
import { rightsIn } from './rights.ts';
import type { Role } from './roles.ts';

/** So many reports has one page of the list. */
export const REPORTS_PAGE = 25;
export const NOTE_LENGTH = 2000;

export const REPORT_STATES = ['open', 'working', 'resolved', 'dismissed'] as const;
export type ReportState = (typeof REPORT_STATES)[number];
/** Those of `active` still wait for somebody. */
export const REPORT_FILTERS = ['active', 'all', ...REPORT_STATES] as const;
export type ReportFilter = (typeof REPORT_FILTERS)[number];

/** Times are Unix seconds. */
export interface ReportPerson {
  /** Of a guest, as the list of guests has it. */
  readonly id?: string;
  /** The account no longer exists. */
  readonly unavailable?: boolean;
  readonly displayName?: string;
  readonly username?: string;
  readonly role?: Role;
  readonly blocked?: boolean;
  readonly joined?: number;
}

/** What else was reported about the same thing. */
export interface OtherReports {
  /** All who reported it, also this one's author. */
  readonly people: number;
  /** Those that still wait, beside this one. */
  readonly waiting: number;
  /** As somebody saw them: it comes back with a decision for them all. */
  readonly seen: string;
  /** The newest first; what was decided in one go stands there once. */
  readonly decided: readonly {
    readonly status: ReportState;
    readonly note: string;
    readonly at: number;
    readonly count: number;
  }[];
}

/** Names a report. */
interface ReportId {
  readonly source: string;
  readonly id: string;
}
/** As somebody saw it: an answer that comes too late overwrites nothing. */
export interface SeenReport extends ReportId {
  readonly version: string;
}

export interface ReportedContentItem extends SeenReport {
  readonly status: ReportState;
  readonly category: ReportCategory;
  readonly categoryLabel: string;
  readonly created: number;
  readonly updated: number;
  readonly details?: string;
  readonly kind: string;
  readonly target: string;
  readonly author: ReportPerson;
  readonly reporter: ReportPerson;
  /** As it was when it was reported. */
  readonly preview: {
    readonly title: string;
    readonly body: string;
    readonly bodyTruncated: boolean;
    /** The thing is gone, or no longer public. */
    readonly snapshot: boolean;
    readonly unavailable: boolean;
    readonly context: string | { readonly kind: string; readonly id: string };
    readonly capturedAt: number;
    readonly files: readonly { readonly name: string; readonly mime: string; readonly size: number }[];
  };
  /** As it is now. */
  readonly publicTarget: {
    readonly kind: string;
    readonly id: string;
    readonly title: string;
    readonly url?: string;
    /** Of a chat message. */
    readonly room?: string;
    /** What `moderation-list` shows of it. */
    readonly moderationKind?: PublicKind;
    readonly moderationId?: string;
    readonly unavailable: boolean;
  };
  readonly staffNote?: string;
  readonly others?: OtherReports;
  readonly canDelete: boolean;
  readonly deleteAction?: { readonly action: 'admin-content-report-delete' };
  readonly deletion?: { readonly ready: boolean; readonly reason: string };
  /** Why it can't be deleted from here. */
  readonly deletionReason?: string;
  /** Of a chat message, which goes in two steps. */
  readonly moderationReview?: SeenReport & { readonly action: 'admin-content-report-chat-detail' };
}

interface ChatMessageId {
  readonly id: string;
  readonly room: string;
}
export interface ChatReportReview {
  readonly item: ChatMessageId & {
    readonly kind: 'chat';
    readonly title: string;
    readonly body: string;
    /** Only the preview is left. */
    readonly snapshot: boolean;
  };
  readonly deleted: boolean;
  readonly resolveAction?: ReportId & { readonly action: 'admin-content-report-chat-resolve'; readonly room: string };
  readonly deleteAction?: ChatMessageId & { readonly action: 'moderation-delete'; readonly kind: 'chat' };
  readonly chatModeration: { readonly ready: boolean; readonly reason: string };
  /** An earlier deletion still has to be made permanent. */
  readonly deletionState?: 'recovery-pending';
}

export interface ReportsActions {
  /** What waits comes first: threats, then what most people reported, then the newest. */
  'admin-content-reports': {
    in: { readonly status: ReportFilter; readonly category: ReportCategory | 'all'; readonly cursor: string };
    out: {
      readonly items: readonly ReportedContentItem[];
      readonly categories: Readonly<Record<string, string>>;
      /** Things that were reported, each once, and all reports of them that wait. */
      readonly summary: { readonly available: boolean; readonly count: number; readonly entries: number };
      readonly nextCursor: string | null;
    };
  };
  'admin-content-report-update': {
    in: SeenReport & {
      readonly status: ReportState;
      readonly staffNote: string;
      /** The state is also for those that waited with it when somebody saw them: `seen` of `OtherReports`. */
      readonly others?: string;
    };
    out: object;
  };
  /** The thing is gone for everybody, and all that was reported about it is done. */
  'admin-content-report-delete': {
    in: SeenReport & { readonly staffNote: string; readonly requestId: string };
    out: { readonly deleted: true };
  };
  'admin-content-report-chat-detail': { in: SeenReport; out: ChatReportReview };
  'admin-content-report-chat-resolve': {
    in: ReportId & { readonly room: string };
    out: { readonly deleted: true; readonly resolved: true };
  };
}

const reports = rightsIn('moderation');

export const REPORTS_ACTIONS = {
  'admin-content-reports': { ...reports('moderator', 'Gemeldete Inhalte ansehen'), again: true },
  'admin-content-report-update': reports('moderator', 'Meldungen bearbeiten'),
  'admin-content-report-delete': reports('moderator', 'Gemeldete Inhalte löschen'),
  'admin-content-report-chat-detail': { ...reports('admin', 'Gemeldete Chatnachrichten prüfen'), again: true },
  'admin-content-report-chat-resolve': reports('admin', 'Meldungen zu Chatnachrichten abschließen'),
} as const satisfies Traits<ReportsActions>;
