// Changes that users' feedback asks for, and the server's worker that prepares them.

/** Unix seconds, or the text of a date. */
export type ReviewTime = number | string;

/** What the states of a job are called. */
export const JOB_STATES: Readonly<Record<string, string>> = {
  queued: 'Wartet auf Analyse',
  analyzing: 'Analyse reserviert / läuft',
  'needs-approval': 'Wartet auf Umsetzungserlaubnis',
  approved: 'Umsetzung erlaubt',
  'auto-preparing': 'Automatische Vorbereitung',
  prepared: 'In der Vorschau vorbereitet',
  'needs-review': 'Prüfung erforderlich',
  'ready-for-developer': 'Entwicklung erforderlich',
  deferred: 'Zurückgestellt',
};

export interface FeedbackProposal {
  readonly id: string;
  readonly title: string;
  readonly description: string;
  readonly diff?: string;
}

export interface AppliedOperation {
  readonly file: string;
  readonly selector: string;
  readonly property: string;
  readonly before: string;
  readonly after: string;
}

export interface FeedbackJob {
  /** The ticket's id: the job has no other. */
  readonly ticket: string;
  readonly title?: string;
  readonly category?: string;
  /** "needs-approval" when a proposal waits for the owner. */
  readonly state: string;
  /** Levels 0 to 4 are prepared by themselves, from 5 on the owner permits it first. */
  readonly level: number;
  readonly summary?: string;
  readonly body?: string;
  readonly reason?: string;
  readonly proposals: readonly FeedbackProposal[];
  /** The revision of the working state that has the change; missing while it isn't done. */
  readonly revision?: string;
  readonly implementationMode?: 'automatic' | 'owner-approved';
  readonly implementedAt?: ReviewTime;
  readonly updatedAt?: ReviewTime;
  readonly appliedOperations?: readonly AppliedOperation[];
  /** These two fields are there only in the archive. */
  readonly publishedVersion?: string;
  readonly archivedAt?: ReviewTime;
}

export interface FeedbackWorkerStatus {
  readonly enabled: boolean;
  readonly configured: boolean;
  readonly model: string;
  readonly maxDailyCalls: number;
  /** Empty while it never ran. */
  readonly lastRun: { readonly at?: ReviewTime; readonly ok?: boolean; readonly message?: string };
}

/** How the worker is switched on. Pausing sends the revision, and `enabled` as false, alone. */
export type FeedbackWorkerConfig =
  | { readonly revision: number; readonly enabled: false }
  | {
      readonly revision: number;
      readonly enabled: true;
      /** An empty key keeps the one that the server has. */
      readonly apiKey: string;
      readonly model: string;
      /** 1 to 100. */
      readonly maxDailyCalls: number;
      /** The owner's own password. */
      readonly password: string;
    };
