// What operators did, for those who may read it.
import type { Traits } from '../action-traits.ts';

/** How many entries one page has. */
export const ACTIVITY_PAGE = 50;
/** How many entries one file has at most. */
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

/** A filter with an empty text narrows nothing. */
export interface ActivityFilters {
  /** The text is looked for in names, actions and targets. */
  readonly query?: string;
  readonly actor?: string;
  readonly eventAction?: string;
  readonly outcome?: Outcome | '';
}

interface Continued {
  /** Where the list goes on. Newer entries don't move this place. */
  readonly cursor?: string;
}

export interface ActivityActions {
  /** The newest entries come first. */
  'admin-activity': {
    in: ActivityFilters & Continued & { readonly limit?: number };
    out: { readonly items: readonly ActivityEntry[]; readonly more: boolean; readonly cursor: string | null };
  };
  'admin-activity-export': {
    in: ActivityFilters & Continued;
    out: {
      readonly format: 'json';
      readonly items: readonly ActivityEntry[];
      /** There are more entries: `nextCursor` leads on. */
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
