// What operators did, for those who may read it.
import type { Traits } from '../action-traits.ts';

/** So many entries has one page. */
export const ACTIVITY_PAGE = 50;
/** So many at most are given away in one file. */
export const ACTIVITY_EXPORT = 1000;

export const OUTCOMES = ['ok', 'denied', 'failed', 'unknown'] as const;
export type Outcome = (typeof OUTCOMES)[number];

export interface ActivityEntry {
  /** In seconds since 1970. */
  readonly at: number;
  /** Empty once the account is gone. */
  readonly actor: { readonly id?: string | null; readonly username?: string | null };
  readonly action: string;
  readonly target: string;
  readonly outcome: Outcome;
  /** Missing in entries from before rights had revisions. */
  readonly correlationId?: string;
  readonly permissionRevision?: string;
  readonly before?: unknown;
  readonly after?: unknown;
}

/** An empty text narrows nothing. */
export interface ActivityFilters {
  /** Looked for in names, actions and targets. */
  readonly query?: string;
  readonly actor?: string;
  readonly eventAction?: string;
  readonly outcome?: Outcome | '';
}

interface Continued {
  /** Holds its place while newer entries come. */
  readonly cursor?: string;
}

export interface ActivityActions {
  /** The newest first. */
  'admin-activity': {
    in: ActivityFilters & Continued & { readonly limit?: number };
    out: { readonly items: readonly ActivityEntry[]; readonly more: boolean; readonly cursor: string | null };
  };
  'admin-activity-export': {
    in: ActivityFilters & Continued;
    out: {
      readonly format: 'json';
      readonly items: readonly ActivityEntry[];
      /** There are more: `nextCursor` leads on. */
      readonly truncated: boolean;
      readonly nextCursor: string | null;
    };
  };
}

const activity = (label: string) =>
  ({ for: 'operator', from: 'admin', label, category: 'activity', again: true }) as const;

export const ACTIVITY_ACTIONS = {
  'admin-activity': activity('Änderungsprotokoll lesen'),
  'admin-activity-export': activity('Protokollausschnitt exportieren'),
} as const satisfies Traits<ActivityActions>;
