// What members report, with the preview that was kept for it, and what operators make of it.
import type { Traits } from '../action-traits.ts';
import type { PublicKind } from '../moderation/public-parts.ts';
import type { ReportCategory } from '../moderation/report-reasons.ts';
import { rightsIn } from './rights.ts';
import type { Role } from './roles.ts';

/** How many reports one page of the list has. */
export const REPORTS_PAGE = 25;
export const NOTE_LENGTH = 2000;

export const REPORT_STATES = ['open', 'working', 'resolved', 'dismissed'] as const;
export type ReportState = (typeof REPORT_STATES)[number];
/** Reports of `active` still wait for somebody. */
export const REPORT_FILTERS = ['active', 'all', ...REPORT_STATES] as const;
export type ReportFilter = (typeof REPORT_FILTERS)[number];

/** Times are Unix seconds. */
export interface ReportPerson {
  /** A guest's id is the one in the list of guests. */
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
  /** How many people reported it, this one's author included. */
  readonly people: number;
  /** How many reports still wait beside this one. */
  readonly waiting: number;
  /** Stands for the reports that somebody saw waiting: it comes back with a decision for them all. */
  readonly seen: string;
  /** The newest decision comes first; what was decided in one go stands there once. */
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
/** A report as somebody saw it: an answer that comes too late overwrites nothing. */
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
  /** The thing as it was when it was reported. */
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
  /** The thing as it is now. */
  readonly publicTarget: {
    readonly kind: string;
    readonly id: string;
    readonly title: string;
    readonly url?: string;
    /** The room of a chat message. */
    readonly room?: string;
    /** The kind and the id under which `moderation-list` shows it. */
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
  /** Leads on with a chat message, which is deleted in two steps. */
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
  /** Reports that wait come first: threats, then what most people reported, then the newest. */
  'admin-content-reports': {
    in: { readonly status: ReportFilter; readonly category: ReportCategory | 'all'; readonly cursor: string };
    out: {
      readonly items: readonly ReportedContentItem[];
      readonly categories: Readonly<Record<string, string>>;
      /** `count` has each reported thing once, `entries` all reports that wait. */
      readonly summary: { readonly available: boolean; readonly count: number; readonly entries: number };
      readonly nextCursor: string | null;
    };
  };
  'admin-content-report-update': {
    in: SeenReport & {
      readonly status: ReportState;
      readonly staffNote: string;
      /** The `seen` of `OtherReports`: the state is then also for those that waited with it. */
      readonly others?: string;
    };
    out: object;
  };
  /** Deletes the thing for everybody. All that was reported about it is then done. */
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
