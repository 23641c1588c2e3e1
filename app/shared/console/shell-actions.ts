// What the Control Room's own frame asks: who its reader is, and how all of its pages are.
import type { Traits } from '../action-traits.ts';
import type { ConsolePage } from './pages.ts';
import { rightsIn } from './rights.ts';
import type { Role } from './roles.ts';

/** What the console's own pace is, in milliseconds. */
export interface ConsoleDisplaySettings {
  readonly pollMs: number;
  /** A request that takes longer counts as slow. */
  readonly requestTimeoutMs: number;
}

export interface AdminStatus {
  readonly role: Role;
  readonly permissions: {
    /** Every right that there is, by its name. */
    readonly effective: Readonly<Record<string, boolean>>;
    /** Changes with each change of rights. */
    readonly revision: string;
  };
  /**
   * The pages that the reader may open, in the order of the navigation. "security" stands for the three pages about
   * one's own access.
   */
  readonly pages: readonly (ConsolePage | 'security')[];
  readonly twoFactor: {
    readonly required: boolean;
    /** The second factor has to be set up first. */
    readonly setupRequired: boolean;
  };
  readonly displaySettings: ConsoleDisplaySettings;
}

export type Health = 'ok' | 'attention' | 'critical';

/** What was found out about a page of the console, or what it shows. */
export interface PageHealth {
  readonly health: Health;
  /** In seconds since 1970, like all times of these actions. */
  readonly checkedAt: number;
  /** German, at most 300 characters. */
  readonly message?: string;
}

/** What every answer to an operator's `again` action has, too: the server adds it. */
export interface ServerTime {
  readonly serverTime: number;
}

export interface ShellActions {
  'admin-status': { in: object; out: AdminStatus & ServerTime };
  /** Pages that nobody measures are missing. */
  'admin-nav-health': { in: object; out: { readonly pages: Readonly<Partial<Record<ConsolePage, PageHealth>>> } };
  /** Reads each page that the reader may open once, past all caches. */
  'admin-refresh-all': {
    in: object;
    out: {
      readonly views: Readonly<Partial<Record<ConsolePage, object>>>;
      /** The pages that failed, and why. */
      readonly errors: Readonly<Partial<Record<ConsolePage, string>>>;
      readonly at: number;
    };
  };
}

const system = rightsIn('system');

export const SHELL_ACTIONS = {
  // Every member may ask which role they have.
  'admin-status': { for: 'member', again: true },
  'admin-nav-health': { ...system('moderator', 'Bereichsstatus ansehen'), again: true },
  'admin-refresh-all': { ...system('moderator', 'Alle Bereiche neu abrufen'), again: true },
} as const satisfies Traits<ShellActions>;
