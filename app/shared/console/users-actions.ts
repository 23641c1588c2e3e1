// What operators ask about accounts and guests: finding them, giving a role, keeping somebody out.
import type { Traits } from '../action-traits.ts';
import type { RunningContract } from './billing-actions.ts';
import { rightsIn } from './rights.ts';
import type { Role } from './roles.ts';

/** How many rows one page of a list has. */
export const USERS_PAGE = 50;
export const USERS_SEARCH_LENGTH = 200;
export const REASON_LENGTH = 1000;

export const USER_FILTERS = [
  'all',
  'online',
  'admin',
  'moderator',
  'owner',
  'blocked',
  // Only owners have this filter.
  'moderator-applications',
] as const;
export type UserFilter = (typeof USER_FILTERS)[number];

const HOUR = 3_600_000;
/** How long somebody is kept out, in milliseconds; null until it is lifted. */
export const BLOCK_DURATIONS = {
  hour: { label: 'Eine Stunde', time: HOUR },
  day: { label: 'Ein Tag', time: 24 * HOUR },
  week: { label: 'Eine Woche', time: 7 * 24 * HOUR },
  month: { label: '30 Tage', time: 30 * 24 * HOUR },
  permanent: { label: 'Bis zur Aufhebung', time: null },
} as const;
export type BlockDuration = keyof typeof BLOCK_DURATIONS;

/** Why somebody is kept out, and how long, as they read it themselves. */
export interface Block {
  readonly reason: string;
  /** Seconds since 1970; missing where it holds until it is lifted. */
  readonly until?: number;
}

export interface AdminUserRow {
  readonly id: string;
  readonly username: string;
  readonly email: string;
  readonly role: Role;
  readonly blocked: boolean;
  readonly block?: Block;
  readonly online: boolean;
  /** Stands for role and block: goes back as it came when one of them is changed. */
  readonly revision: string;
  readonly progress?: { readonly level: number; readonly points: number; readonly color: string };
  /** The contracts that a block would rest, for operators who may shut people out. */
  readonly contracts?: readonly RunningContract[];
}

/** What an account has done in public. Times are seconds since 1970. */
export interface UserDetail {
  readonly user: AdminUserRow & { readonly created_at: number };
  /** On how many of the last 30 days the account has published something. */
  readonly activePublishingDays: number;
  /** Only owners get this, and only while the account has no role. */
  readonly moderatorApplication?: { readonly motivation: string; readonly submittedAt: string };
  readonly counts: Readonly<
    Record<'posts' | 'reviews' | 'photos' | 'videos' | 'comments' | 'profilePosts' | 'ratings', number>
  >;
  /** The last 30 days, also those without any publication. */
  readonly days: readonly { readonly day: string; readonly count: number }[];
  readonly recent: readonly {
    readonly created: number;
    readonly type: string;
    readonly title: string;
    readonly body: string;
  }[];
  readonly ratings: readonly {
    /** Older ratings have no time. */
    readonly updated: number | null;
    readonly kind: string;
    readonly target: string;
    readonly stars: number;
  }[];
}

export interface GuestRow {
  /** Belongs to an app or a browser: it stays when the guest takes another name. */
  readonly id: string;
  readonly name: string;
  readonly seen: number;
  readonly blocked: boolean;
  readonly block?: Block;
  readonly online: boolean;
  /** The name by which the block is lifted. */
  readonly restrictionPeer: string;
}

export interface UsersActions {
  'admin-users': {
    in: { readonly search?: string; readonly filter?: UserFilter; readonly offset: number };
    out: { readonly items: readonly AdminUserRow[]; readonly more: boolean };
  };
  'admin-user-detail': { in: { readonly user: string }; out: UserDetail };
  'admin-user-update': {
    in: {
      readonly user: string;
      readonly revision: string;
      readonly role: Exclude<Role, 'owner'>;
      readonly blocked: boolean;
    };
    out: object;
  };
  'admin-guests': {
    in: { readonly search?: string; readonly offset: number };
    out: {
      readonly items: readonly GuestRow[];
      readonly more: boolean;
      readonly policy: { readonly enabled: boolean; readonly inactiveAfterDays: number; readonly retention: string };
      readonly counts: { readonly active: number; readonly inactive: number };
    };
  };
  'admin-restrict': {
    in: {
      /** `u:` and an account's id, a guest's id, or what the server gave for this. */
      readonly peer: string;
      readonly blocked: boolean;
      readonly reason: string;
      readonly duration: BlockDuration;
      /** For a day, nobody new comes in as a guest from where this one was last. */
      readonly network: boolean;
      /** The block that is lifted, as it was shown; `null` where none held any more. */
      readonly seen?: Block | null;
    };
    out: object;
  };
}

const users = rightsIn('users');

export const USERS_ACTIONS = {
  'admin-users': { ...users('moderator', 'Nutzerkonten ansehen'), again: true },
  'admin-user-detail': { ...users('moderator', 'Kontodetails ansehen'), again: true },
  'admin-user-update': users('owner', 'Verwaltungsrolle ändern'),
  'admin-guests': { ...users('moderator', 'Gäste ansehen'), again: true },
  'admin-restrict': users('admin', 'Zugangssperren verwalten'),
} as const satisfies Traits<UsersActions>;
