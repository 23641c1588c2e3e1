// How the service is doing and how it is used, and what its owner looks up or runs there. Times are seconds since 1970.
import type { Traits } from '../action-traits.ts';
import { rightsIn } from './rights.ts';
import type { ConsoleDisplaySettings } from './shell-actions.ts';

/** One question of the monitor, and what came of it. */
export interface ServiceProbe {
  readonly label: string;
  readonly checkedAt: number;
  /** The expected answer came. */
  readonly reachable: boolean;
  readonly httpStatus?: number;
  /** How long the answer took; null without one. */
  readonly ms: number | null;
  readonly errorKind?: 'timeout' | 'transport' | 'unexpected';
  readonly message?: string;
}

/** Stands for five minutes. Where nobody measured, there is no point. */
export interface HistoryPoint {
  readonly at: number;
  /** The longest time of each service, by its key. */
  readonly ms: Readonly<Record<string, number>>;
  /** How many services failed. */
  readonly failed: number;
}

export interface Finding {
  readonly id: string;
  readonly service?: string;
  readonly severity?: 'critical' | 'warning';
  readonly title?: string;
  readonly message?: string;
  readonly next?: string;
  readonly checkedAt?: number;
  readonly scope?: string;
  readonly evidence?: Readonly<Record<string, string | number | boolean | null>>;
}

interface Countable {
  readonly available: boolean;
  /** "permission": the reader may not see them. */
  readonly reason?: string;
}

/** What waits for somebody. */
export interface ModerationSummary {
  readonly reportedContent: Countable & { readonly count?: number; readonly entries?: number };
  readonly feedback: Countable & { readonly pending?: number; readonly open?: number; readonly working?: number };
}

/** The rules by which the monitor's rounds are judged. */
export interface MonitorRules {
  /** An answer that takes longer is slow. */
  readonly slowMs: number;
  /** A round that is older says nothing about now. */
  readonly staleAfterSeconds: number;
}

export interface ModeratorOverview {
  readonly monitor: ConsoleDisplaySettings & MonitorRules & { readonly checkedAt?: number };
  readonly services: Readonly<Record<string, ServiceProbe>>;
  /** Moderators read the names of the counts as they are. */
  readonly counts: Readonly<Record<string, number>>;
  readonly moderationSummary: ModerationSummary;
}

export interface Overview extends ModeratorOverview {
  readonly incidentDetails: readonly Finding[];
  readonly recovery: string;
  readonly apps: {
    readonly total: number;
    readonly versions: readonly { readonly platform?: string; readonly label: string; readonly count: number }[];
    readonly plugins: readonly { readonly platform: string; readonly version: string; readonly count: number }[];
  };
  /** What the queries for this answer took. */
  readonly databaseMs: number;
  readonly databaseBytes: number;
  readonly requestMemoryBytes: number;
  readonly hostFreeBytes: number | null;
  readonly phpVersion: string;
  readonly media: readonly { readonly kind: string; readonly bytes: number }[];
  readonly mediaLimit?: number;
  readonly history: readonly HistoryPoint[];
  /** What is published. */
  readonly inventory: {
    readonly items: readonly { readonly label: string; readonly bytes?: number; readonly version?: string }[];
  };
  /** Unexpected errors, without anything that people wrote. */
  readonly phpErrors: Readonly<Record<string, string>>;
  /** What the coding agent has reported. */
  readonly projectStatus?: object;
}

export interface UsageItem {
  readonly month: string;
  readonly dimension: string;
  readonly bucket: string;
  /** The group is so small that one might guess who they are: neither number nor time is told. */
  readonly suppressed: boolean;
  readonly samples: number | null;
  /** Null where nobody measured time. */
  readonly seconds: number | null;
}

export interface WebsiteDay {
  /** "2026-08-22" */
  readonly day: string;
  readonly page: string;
  readonly event: string;
  readonly count: number;
  readonly seconds: number;
}

interface Order {
  readonly command: string;
  readonly confirmed: true;
}
export const COMMAND_LENGTH = 4096;

export interface WatchActions {
  /** With `refresh`, it tells how things are now, past what was looked up a moment ago. */
  'admin-overview': { in: { readonly refresh?: boolean }; out: Overview | ModeratorOverview };
  'admin-usage': {
    in: object;
    out: { readonly note: string; readonly items: readonly UsageItem[]; readonly website?: readonly WebsiteDay[] };
  };
  'admin-sql': {
    in: Order;
    out: { readonly items: readonly Readonly<Record<string, unknown>>[]; readonly more: boolean };
  };
  'admin-console': {
    in: Order;
    out: {
      readonly output: string;
      readonly exit: number;
      readonly ms: number;
      readonly truncated: boolean;
      /** The command had no more time. */
      readonly late?: true;
    };
  };
}

const system = rightsIn('system');

export const WATCH_ACTIONS = {
  'admin-overview': { ...system('moderator', 'Übersicht und Dienste ansehen'), again: true },
  'admin-usage': { ...system('admin', 'Nutzungsstatistik ansehen'), again: true },
  'admin-sql': { ...system('owner', 'Datenbank abfragen'), again: true },
  'admin-console': system('owner', 'Serverbefehle ausführen'),
} as const satisfies Traits<WatchActions>;
