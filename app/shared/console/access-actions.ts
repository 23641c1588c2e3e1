// Who may do what as an operator, and why: groups of functions, and exceptions for single accounts.
import type { Traits } from '../action-traits.ts';
import { rightsIn } from './rights.ts';
import type { Role } from './roles.ts';

/** How many characters a group's name may have. */
export const GROUP_NAME = 100;

/** The functions of base groups replace what their members have by role; all others add to it. */
export const GROUP_MODES = ['base', 'additional'] as const;
export type GroupMode = (typeof GROUP_MODES)[number];

/** A personal exception comes last, and holds against every group. */
export const OVERRIDES = ['inherit', 'allow', 'deny'] as const;
export type Override = (typeof OVERRIDES)[number];

/**
 * What an account may do, by the names of functions: those that are allowed, and those that were withdrawn. Nobody has
 * given it any others.
 */
export interface RightsRecord {
  readonly role: Role;
  readonly effective: Readonly<Record<string, boolean>>;
  readonly reasons: Readonly<Record<string, string>>;
  readonly policyRevision: string;
  /** What the role brings holds: no base group replaces it. */
  readonly usesLegacyPreset: boolean;
  readonly baseGroups: readonly string[];
  readonly additionalGroups: readonly string[];
}

export interface ConsoleCapability {
  readonly id: string;
  readonly label: string;
  readonly category: string;
  /** Groups and exceptions may hold it. */
  readonly delegable: boolean;
}

export interface PermissionGroup {
  readonly id: string;
  readonly name: string;
  readonly mode: GroupMode;
  readonly grants: readonly string[];
  /** The group stands for what a role brings by itself; `roles` says which. */
  readonly builtin: boolean;
  readonly roles?: readonly Role[];
  readonly canEdit: boolean;
  readonly canChangeMode: boolean;
}

export interface AccessAccount {
  readonly id: string;
  readonly username: string;
  readonly role: Role;
  /** Whether an administrator has all that the role brings. */
  readonly adminMode?: 'full' | 'restricted';
  readonly groupIds: readonly string[];
  readonly overrides: Readonly<Record<string, Override>>;
  readonly canEdit: boolean;
  readonly permissions: RightsRecord;
}

export interface AccessModel {
  /** 64 hex digits; goes back with each change, which is refused once this isn't the newest any more. */
  readonly revision: string;
  /** The reader's own rights. */
  readonly permissions: RightsRecord & { readonly canCreateBaseGroup: boolean };
  readonly capabilities: readonly ConsoleCapability[];
  readonly groups: readonly PermissionGroup[];
  /** Everyone with a role. Moderators find only themselves. */
  readonly users: readonly AccessAccount[];
  readonly activation: { readonly ready: boolean; readonly reason: string };
}

export interface AccessActions {
  'admin-access': { in: object; out: AccessModel };
  'admin-access-groups': { in: object; out: Pick<AccessModel, 'revision' | 'groups'> };
  /** Only those functions count that the sender may give: all others of the group stay. */
  'admin-access-group-save': {
    in: Pick<PermissionGroup, 'id' | 'name' | 'mode' | 'grants'> & Pick<AccessModel, 'revision'>;
    out: object;
  };
  /** Exceptions that aren't named stay. */
  'admin-access-user-save': {
    in: Pick<AccessAccount, 'id' | 'groupIds' | 'overrides'> & Pick<AccessModel, 'revision'>;
    out: object;
  };
}

const access = rightsIn('access');

export const ACCESS_ACTIONS = {
  'admin-access': { ...access('moderator', 'Gruppen und Zugriff ansehen'), again: true },
  'admin-access-groups': { ...access('admin', 'Verwaltungsgruppen ansehen'), again: true },
  'admin-access-group-save': access('admin', 'Gruppen und Gruppenrechte ändern'),
  'admin-access-user-save': access('admin', 'Persönliche Zugriffsrechte ändern'),
} as const satisfies Traits<AccessActions>;

const REPORTED_CHATS = ['admin-content-report-chat-detail', 'admin-content-report-chat-resolve'];

/** Nobody gives away, or even lists, what reaches into conversations. */
export const isAboutConversations = (name: string): boolean =>
  /conversation/i.test(name) || (/chat/i.test(name) && !REPORTED_CHATS.includes(name));
