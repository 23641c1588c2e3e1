// How rights come about: the account's role, then its groups, then its personal exceptions. Changes are tried out here
// before anything is written.
import {
  type GroupMode,
  isAboutConversations,
  type Override,
  type RightsRecord,
} from '../../../app/shared/console/access-actions.ts';
import { REVIEW_ACTIONS } from '../../../app/shared/console/review-actions.ts';
import { NAMED_RIGHTS, type Right } from '../../../app/shared/console/rights.ts';
import { isAtLeast, ROLE_NAMES, ROLES, type Role } from '../../../app/shared/console/roles.ts';
import { SERVER_ACTIONS } from '../../../app/shared/server-actions.ts';

type Rows = typeof SERVER_ACTIONS;
export type RightName =
  | { [Name in keyof Rows]: Rows[Name] extends { readonly for: 'operator' } ? Name : never }[keyof Rows]
  | keyof typeof REVIEW_ACTIONS
  | keyof typeof NAMED_RIGHTS;

const ROWS: Readonly<Record<string, Right>> = {
  ...Object.fromEntries(Object.entries(SERVER_ACTIONS).filter(([, row]) => row.for === 'operator')),
  ...REVIEW_ACTIONS,
  ...NAMED_RIGHTS,
};
export const RIGHTS = ROWS as Readonly<Record<RightName, Right>>;
export const RIGHT_NAMES = Object.keys(RIGHTS) as RightName[];

export interface Group {
  readonly id: string;
  readonly name: string;
  readonly mode: GroupMode;
  /** The names may include some that this server doesn't know any more, or not yet. */
  readonly grants: readonly string[];
}

/** What somebody was given beside their role. */
export interface Grants {
  readonly groups: readonly Group[];
  readonly overrides: Readonly<Record<string, Exclude<Override, 'inherit'>>>;
}

export interface Rights {
  readonly role: Role;
  readonly effective: Readonly<Record<RightName, boolean>>;
}

export interface Operator extends Rights, Grants {
  /** Why something is allowed, or was withdrawn. */
  readonly reasons: RightsRecord['reasons'];
}

/** Every operator keeps these rights, or nobody could show who they are, and help themselves. */
const isKept = (name: RightName) => RIGHTS[name].category === 'twofactor';

const DELEGABLE: ReadonlySet<string> = new Set(
  RIGHT_NAMES.filter((name) => RIGHTS[name].from !== 'owner' && !isKept(name) && !isAboutConversations(name)),
);
export const isDelegable = (name: string): name is RightName => DELEGABLE.has(name);

const byRole = (role: Role, name: RightName) => isAtLeast(role, RIGHTS[name].from);
export const presetOf = (role: Role): RightName[] => RIGHT_NAMES.filter((name) => byRole(role, name));

export const isReplaced = ({ groups }: Grants): boolean => groups.some(({ mode }) => mode === 'base');

interface Verdict {
  readonly allowed: boolean;
  readonly reason: string;
}

function verdictOn(role: Role, givenRights: Grants, name: RightName): Verdict | undefined {
  if (role === 'owner') return { allowed: true, reason: 'Feste Inhaberidentität' };
  if (isKept(name) && byRole(role, name)) return { allowed: true, reason: 'Feste Serverregel' };
  const override = isDelegable(name) ? givenRights.overrides[name] : undefined;
  if (override === 'deny') return { allowed: false, reason: 'Persönlich entzogen' };
  if (override === 'allow') return { allowed: true, reason: 'Persönlich erlaubt' };
  if (byRole(role, name) && !isReplaced(givenRights)) {
    return { allowed: true, reason: `Rollenvorlage ${ROLE_NAMES[role]}` };
  }
  const group = isDelegable(name) && givenRights.groups.find(({ grants }) => grants.includes(name));
  return group ? { allowed: true, reason: `Gruppe ${group.name}` } : undefined;
}

export function workOut(role: Role, givenRights: Grants, withheld: readonly RightName[] = []): Operator {
  const effective: Record<string, boolean> = {};
  const reasons: Record<string, string> = {};
  for (const name of RIGHT_NAMES) {
    const verdict = role === 'user' || withheld.includes(name) ? undefined : verdictOn(role, givenRights, name);
    effective[name] = verdict?.allowed ?? false;
    if (verdict) reasons[name] = verdict.reason;
  }
  return { role, ...givenRights, effective: effective as Rights['effective'], reasons };
}

/** Nobody changes themselves, their equals or those above, and nobody but operators has rights. */
export const mayChange = (
  writer: { readonly id: string; readonly role: Role },
  other: { readonly id: string; readonly role: Role },
): boolean => writer.id !== other.id && other.role !== 'user' && ROLES.indexOf(writer.role) > ROLES.indexOf(other.role);

/** Gives what is in one of the lists alone. */
export const difference = (one: readonly string[], other: readonly string[]): string[] => [
  ...one.filter((each) => !other.includes(each)),
  ...other.filter((each) => !one.includes(each)),
];

/**
 * Gives all functions that a change of groups and exceptions is about. Some of them make no difference today, since
 * another group, say, gives them as well: but that one may be taken away later.
 */
export function touched(role: Role, before: Grants, after: Grants): string[] {
  const idsOf = ({ groups }: Grants) => groups.map(({ id }) => id);
  const moved = difference(idsOf(before), idsOf(after));
  const all = [...before.groups, ...after.groups].filter(({ id }) => moved.includes(id));
  const names = new Set([...Object.keys(before.overrides), ...Object.keys(after.overrides)]);
  return [
    ...(isReplaced(before) === isReplaced(after) ? [] : presetOf(role)),
    ...all.flatMap(({ grants }) => grants.filter(isDelegable)),
    ...[...names].filter((name) => before.overrides[name] !== after.overrides[name]),
  ];
}
