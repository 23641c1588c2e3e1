// What is told of earlier states and finished work beside a working state.
import type { ReviewTime } from './feedback-jobs.ts';

export interface RestorePoint {
  readonly id: string;
  readonly digest: string;
  readonly at: ReviewTime;
  readonly reason: string;
}

/** What other scripts of the page hand over: changes that are only noted. */
export interface PendingChanges {
  readonly key?: string;
  readonly workingId: string;
  /** "preliminary", or corrections by feedback. */
  readonly kind: string;
  readonly items: readonly { readonly title: string; readonly detail: string }[];
  readonly url?: string;
}

export interface LedgerChange {
  readonly id: string;
  readonly text: string;
  readonly detail?: string;
  readonly areas: readonly string[];
  readonly sourceVersion?: string;
  readonly basisState: string;
  /** The working state's items that cover it. */
  readonly itemLinks?: readonly {
    readonly area: string;
    readonly item: string;
    readonly title: string;
    readonly approved: boolean;
  }[];
  readonly reviewRequired?: boolean;
}

export interface LedgerRelease {
  readonly id: string;
  readonly version: string;
  readonly title: string;
  /** "published", "included", or another word while it is open. */
  readonly basisState: string;
  /** A date that is ready to read. Without one, `at` counts. */
  readonly date?: string;
  readonly at?: ReviewTime;
  readonly sourceStatus?: string;
  readonly artifactLinks?: readonly { readonly label?: string; readonly path: string }[];
  readonly changes: readonly LedgerChange[];
  readonly open?: readonly string[];
}

export interface VersionLedger {
  readonly enabled: boolean;
  readonly counts: {
    readonly releases?: number;
    readonly changes?: number;
    readonly covered?: number;
    readonly required?: number;
  };
  readonly missingIds?: readonly string[];
  readonly infrastructureNote?: string;
  /** The releases in the order in which they are shown. */
  readonly releases: readonly LedgerRelease[];
}

export interface DevelopmentLogEntry {
  readonly title: string;
  readonly detail: string;
  readonly at: ReviewTime;
  /** The area's id, or its name. */
  readonly area: string;
  /** The working state that has the change. */
  readonly candidate: string;
  readonly digest: string;
  readonly evidence?: string;
}

export type AuditColor = 'red' | 'orange' | 'violet' | 'blue' | 'green';

export interface AuditRow {
  readonly status: string;
  readonly title: string;
  readonly detail: string;
  readonly evidence: string;
  /** Without a colour, the words of `status` tell it. */
  readonly color?: AuditColor;
}
