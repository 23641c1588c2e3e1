// What the Control Room's own frame asks: who its reader is, and how all of its pages are.
import type { Traits } from '../action-traits.ts';
import type { ConsolePage } from './pages.ts';
import { rightsIn } from './rights.ts';
import type { Role } from './roles.ts';

/** What the console's own pace is, in milliseconds. */
export interface ConsoleDisplaySettings {
  readonly pollMs: number;
  /** From then on a request counts as slow. */
  readonly requestTimeoutMs: number;
}

export interface AdminStatus {
  readonly role: Role;
  readonly permissions: {
    /** Every right that there is, by its name. */
    readonly effective: Readonly<Record<string, boolean>>;
    /** Another one after each change of rights. */
    readonly revision: string;
  };
  /** In the order of the navigation. "security" stands for the three pages about one's own access. */
  readonly pages: readonly (ConsolePage | 'security')[];
  readonly twoFactor: {
    readonly required: boolean;
    /** It has to be set up first. */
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
  /** Nothing stands here of what nobody measures. */
  'admin-nav-health': { in: object; out: { readonly pages: Readonly<Partial<Record<ConsolePage, PageHealth>>> } };
  /** Each page that the reader may open was read once, past all caches. */
  'admin-refresh-all': {
    in: object;
    out: {
      readonly views: Readonly<Partial<Record<ConsolePage, object>>>;
      /** Those that failed, and why. */
      readonly errors: Readonly<Partial<Record<ConsolePage, string>>>;
      readonly at: number;
    };
  };
}

const system = rightsIn('system');

export const SHELL_ACTIONS = {
  // Everybody learns what they are.
  'admin-status': { for: 'member', again: true },
  'admin-nav-health': { ...system('moderator', 'Bereichsstatus ansehen'), again: true },
  'admin-refresh-all': { ...system('moderator', 'Alle Bereiche neu abrufen'), again: true },
} as const satisfies Traits<ShellActions>;
