// What the owner sees before a publication: the working state, what it changes, and what still stands in its way.
import type { FeedbackJob, FeedbackWorkerStatus, ReviewTime } from './feedback-jobs.ts';
import type { PublicationProgress } from './publication-progress.ts';
import type { AuditRow, DevelopmentLogEntry, RestorePoint, VersionLedger } from './review-history.ts';

export interface WorkingState {
  /** Part of the addresses of its previews: small letters, digits, dots and hyphens. */
  readonly id: string;
  /** A checksum of exactly this content. */
  readonly digest: string;
  /** Three whole numbers with dots. */
  readonly version: string;
  readonly designVersion: string;
  readonly technicalVersion: string;
  readonly createdAt: ReviewTime;
}

export type ReviewGroup = 'design' | 'product';

export interface ChangedFile {
  /** Checksums; `before` is empty for a new file, `after` for one that is gone. */
  readonly before: string;
  readonly after: string;
  /** In bytes. */
  readonly size: number;
}

/** What became of an item since its last tick. */
export interface SinceApproval {
  readonly at: ReviewTime;
  /** The working state on which it was ticked. */
  readonly candidate: string;
  readonly changed: boolean;
  readonly descriptionChanged: boolean;
  readonly previousDescription?: string;
  readonly currentDescription?: string;
  readonly files: readonly {
    readonly kind: string;
    readonly path: string;
    readonly before: string;
    readonly after: string;
  }[];
  /** The difference in words. */
  readonly delta?: string;
}

export interface ReleaseItem {
  readonly id: string;
  readonly title: string;
  /** How it was, how it is now, and how to see that. */
  readonly before: string;
  readonly after: string;
  readonly test: string;
  readonly approved: boolean;
  /** The changed files by their paths. */
  readonly files: Readonly<Record<string, ChangedFile>>;
  readonly infrastructureFiles?: readonly { readonly path: string; readonly sha256: string }[];
  readonly sourceVersions?: readonly string[];
  readonly sourceChangeIds?: readonly string[];
  /** Only items that feedback asked for have these three. */
  readonly origin?: 'feedback-automatic' | 'feedback-approved';
  readonly implementedAt?: ReviewTime;
  readonly ticket?: string;
  /** Missing while the owner never ticked it. */
  readonly sinceApproval?: SinceApproval;
}

export interface ReleaseArea {
  readonly id: string;
  readonly label: string;
  readonly group: ReviewGroup;
  readonly changed: boolean;
  readonly approved: boolean;
  readonly checksPassed: boolean;
  /** Its changes are ticked by themselves. */
  readonly automatic: boolean;
  /** Keys of `components`, whose notes tell why a check is open. */
  readonly components: readonly string[];
  /** `@mobile:` stands before a page to look at in several widths, `@native` for the app's preview. */
  readonly links: readonly { readonly label: string; readonly path: string }[];
  readonly items: readonly ReleaseItem[];
}

/** A point that is still open. */
export interface BlockerRow {
  readonly code?: string;
  readonly area?: string;
  readonly item?: string;
  readonly message?: string;
  readonly title?: string;
  readonly detail?: string | object;
  /** What has to be done next. */
  readonly action?: string;
  /** A point without it is critical. */
  readonly severity?: 'attention' | 'critical';
  readonly files?: readonly (string | object)[];
  /** The address of a page of the console. */
  readonly url?: string;
}

export type ProductKey = 'website' | 'web' | 'windows' | 'chromium' | 'firefox' | 'controlroom';
export type ProductVersions = Readonly<
  Partial<Record<ProductKey, { readonly label: string; readonly version: string }>>
>;

export interface ComparedBase {
  readonly checkedAt?: ReviewTime;
  /** How many files were compared. */
  readonly paths?: number;
  /** Only there while a state is published. */
  readonly transaction?: { readonly alreadyUpdated: number; readonly files: number };
}

export interface LastFailure {
  readonly id: string;
  readonly digest: string;
  readonly message?: string;
  readonly at?: ReviewTime;
  readonly updated?: ReviewTime;
  readonly phase?: string;
  readonly file?: string;
}

export interface ReviewRelease {
  readonly areas: readonly ReleaseArea[];
  /** Goes back with each tick and switch; the server refuses an old one. */
  readonly approvalRevision?: string;
  readonly groups?: readonly { readonly id: ReviewGroup; readonly approved: boolean; readonly items?: number }[];
  readonly ready?: boolean;
  readonly alreadyPublished?: boolean;
  readonly automaticPublication?: boolean;
  readonly autoReleaseState?: { readonly ok: boolean; readonly message?: string };
  /** Items without the owner's tick, and all of them. */
  readonly remaining?: number;
  readonly changed?: number;
  readonly errors?: readonly string[];
  readonly blockers?: readonly (string | BlockerRow)[];
  readonly published: {
    readonly candidate?: string;
    readonly candidateDigest?: string;
    readonly versions?: ProductVersions;
  };
  readonly nextVersions?: ProductVersions;
  readonly publicationState?: { readonly running: boolean; readonly recoverable: boolean };
  readonly preparation?: {
    readonly state: string;
    readonly version?: string;
    readonly message?: string;
    readonly at?: ReviewTime;
  };
  /** Somebody works on the state, and nothing can be published. */
  readonly developmentGuard?: { readonly active: boolean; readonly message?: string };
  readonly storeSubmission?: {
    readonly status: string;
    readonly publishedVersion?: string;
    readonly targetVersion?: string;
  };
  readonly storeReleasePolicy?: {
    readonly valid: boolean;
    readonly externalReviewDeferred: boolean;
    readonly candidate?: { readonly id: string; readonly digest: string };
  };
  readonly diagnostics?: { readonly lastFailure?: LastFailure; readonly baseline?: ComparedBase };
  readonly baseline?: ComparedBase;
  readonly audit?: readonly AuditRow[];
}

export interface ComponentChecks {
  readonly passed?: boolean;
  readonly note?: string;
  readonly localPassed?: boolean;
  /** False while a store has yet to look at it. */
  readonly externalStoreReview?: boolean;
}

export interface ReviewWorkspace {
  /** Missing while nothing is prepared. */
  readonly working?: WorkingState;
  readonly release: ReviewRelease;
  readonly components: Readonly<Record<string, { readonly checks: ComponentChecks }>>;
  /** Names a publication that was approved and hasn't ended; else it is empty. */
  readonly transaction: { readonly txid: string };
  readonly progress?: PublicationProgress;
  readonly history: readonly RestorePoint[];
  readonly versionHistory?: VersionLedger;
  readonly developmentLog?: { readonly items: readonly DevelopmentLogEntry[] };
  readonly feedback: readonly FeedbackJob[];
  readonly feedbackArchive?: readonly FeedbackJob[];
  readonly worker: FeedbackWorkerStatus;
}
