// What operators ask about points: what earns them, who has how many and for what, and who hears of a new level.
import type { Traits } from '../action-traits.ts';
import type { LevelStanding } from '../levels/levels.ts';
import type { PointsKind } from '../levels/points.ts';
import { rightsIn } from './rights.ts';
import type { Role } from './roles.ts';

/** How many rows one page of each list has. */
export const HOLDERS_PAGE = 50;
export const LEDGER_PAGE = 100;

/** Times are seconds since 1970; older bookings have none. */
export interface XpRule extends PointsKind {
  readonly explanation: string;
}

export interface XpAccountRow {
  readonly id: string;
  readonly username: string;
  readonly role: Role;
  /** The level as the profile has it, and as the proven points give it. */
  readonly progress: LevelStanding;
  readonly calculatedProgress: LevelStanding;
  readonly totals: {
    readonly points: number;
    readonly communityPoints: number;
    readonly workPoints: number;
    readonly legacyWorkPoints: number;
    readonly legacyWorkIncluded: boolean;
  };
  readonly synchronized: boolean;
}

export interface XpLedgerItem {
  readonly created: number | null;
  readonly kind: string;
  readonly label: string;
  readonly points: number;
  readonly status: string;
  readonly provenance: string;
  readonly identity: string;
}

/** Recomputes proven work from its sources. A server without a package of sources has no such job. */
export interface ReconciliationJob {
  readonly configured: boolean;
  readonly job?: string;
  readonly revision?: number;
  readonly state: string;
  readonly reason?: string;
  readonly attempts?: number;
  readonly lastAt?: number;
  readonly targetVersion?: string;
  readonly summary?: object;
  readonly backup?: { readonly integrity: string; readonly bytes: number };
  readonly canRetry?: boolean;
}

export interface ReconciliationPlan {
  readonly users: readonly {
    readonly before: { readonly points: number };
    readonly after: { readonly points: number; readonly level: number };
    readonly delta: number;
  }[];
  readonly counts: { readonly new_idea: number; readonly improvement: number };
  readonly founderPoints: number;
  readonly sources: readonly {
    readonly label: string;
    readonly kind: string;
    readonly points: number;
    readonly sourceIds: readonly string[];
  }[];
}

export interface LevelUpFeed {
  readonly ready: boolean;
  readonly settings: { readonly enabled: boolean; readonly revision: number };
  readonly counts: Readonly<Record<'pending' | 'published' | 'suppressed', number>>;
  readonly retrospective: string;
  readonly outbox: string;
}

export interface XpOverview {
  /** The target's row, where `users` lacks it. */
  readonly account?: XpAccountRow;
  /** Whose bookings are shown. */
  readonly target: string;
  readonly policy: { readonly revision: number; readonly rules: readonly XpRule[] };
  readonly policyActivation: { readonly ready: boolean; readonly reason: string };
  readonly canEdit: boolean;
  readonly basis: string;
  readonly lastReconciliation?: { readonly created: number; readonly summary: string | object };
  readonly reconciliation?: ReconciliationJob;
  readonly publicFeed?: LevelUpFeed;
  readonly learning: {
    readonly registrationPoints: number;
    readonly programs: readonly {
      readonly title: string;
      readonly confirmed: number;
      readonly total: number;
      readonly completed: boolean;
      readonly completedAt: number | null;
      readonly points: number;
    }[];
  };
  readonly users: readonly XpAccountRow[];
  readonly moreUsers: boolean;
  readonly ledger: readonly XpLedgerItem[];
  readonly moreLedger: boolean;
  readonly community: readonly {
    readonly kind: string;
    readonly label: string;
    readonly count: number;
    readonly points: number;
    readonly firstAt: number | null;
    readonly lastAt: number | null;
    readonly classification: string;
  }[];
}

/** Without a mode, it is about the present level alone, which everybody's news tell of. */
interface FeedQuestion {
  readonly user: string;
  readonly mode?: 'profile-levels';
  readonly through?: number;
  /** The operator asks for their own account, and passes over their own choice. */
  readonly ownRequest?: boolean;
}

export interface LevelPlan {
  readonly username: string;
  readonly points: number;
  readonly currentLevel: number;
  readonly users: readonly { readonly level: number; readonly points: number; readonly eligible: boolean }[];
  readonly posts: readonly {
    readonly level: number;
    readonly achievement: { readonly name: string; readonly group: { readonly name: string } };
    readonly existing: boolean;
    readonly eligible: boolean;
  }[];
  readonly digest: string;
}

export interface PointsActions {
  'admin-xp': {
    in: { readonly search?: string; readonly offset?: number; readonly user?: string; readonly ledgerOffset?: number };
    out: XpOverview;
  };
  'admin-xp-save': {
    in: { readonly revision: number; readonly weights: Readonly<Record<string, number>> };
    out: object;
  };
  'admin-xp-reconcile-plan': { in: object; out: ReconciliationPlan };
  'admin-xp-reconcile-retry': { in: { readonly job: string; readonly revision: number }; out: object };
  'admin-xp-feed-save': { in: { readonly revision: number; readonly enabled: boolean }; out: object };
  'admin-xp-feed-plan': { in: FeedQuestion; out: LevelPlan };
  'admin-xp-feed-apply': { in: FeedQuestion & { readonly digest: string; readonly confirmed: true }; out: object };
}

const xp = rightsIn('xp');

export const POINTS_ACTIONS = {
  'admin-xp': { ...xp('moderator', 'XP und Stufen ansehen'), again: true },
  'admin-xp-save': xp('owner', 'Aktionsgewichte ändern'),
  'admin-xp-reconcile-plan': { ...xp('owner', 'Quellenabgleich ansehen'), again: true },
  'admin-xp-reconcile-retry': xp('owner', 'Quellenabgleich erneut versuchen'),
  'admin-xp-feed-save': xp('owner', 'Aufstiegsmeldungen einstellen'),
  'admin-xp-feed-plan': { ...xp('owner', 'Aufstiegsmeldungen prüfen'), again: true },
  'admin-xp-feed-apply': xp('owner', 'Aufstiegsmeldungen nachtragen'),
} as const satisfies Traits<PointsActions>;
