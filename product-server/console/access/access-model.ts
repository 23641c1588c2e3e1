// Who has which rights and why, as an operator may see it.
import type {
  AccessAccount,
  AccessModel,
  PermissionGroup,
  RightsRecord,
} from '../../../app/shared/console/access-actions.ts';
import type { Role } from '../../../app/shared/console/roles.ts';
import type { Operator as Asking } from '../operators.ts';
import type { Person, Roles } from '../roles.ts';
import {
  type Grants,
  type Group,
  isDelegable,
  isReplaced,
  mayChange,
  presetOf,
  RIGHT_NAMES,
  RIGHTS,
} from './policy.ts';

const PRESETS: Readonly<Partial<Record<Role, PermissionGroup>>> = Object.fromEntries(
  (
    [
      ['admin', 'Volle Administration'],
      ['moderator', 'Moderation'],
    ] as const
  ).map(([role, name]) => {
    const fixed = { mode: 'base', builtin: true, canEdit: false, canChangeMode: false } as const;
    return [role, { id: `preset-${role}`, name, grants: presetOf(role), roles: [role], ...fixed }];
  }),
);

const CAPABILITIES = RIGHT_NAMES.map((name) => {
  const { label, category } = RIGHTS[name];
  return { id: name, label, category, delegable: isDelegable(name) };
});

export const membersOf = (group: string, people: readonly Person[]): Person[] =>
  people.filter(({ groups }) => groups.some(({ id }) => id === group));

const idsOf = ({ groups }: Grants, mode: Group['mode']) =>
  groups.filter((group) => group.mode === mode).map(({ id }) => id);

function recordOf(person: Person, policyRevision: string): RightsRecord {
  const { role, reasons } = person;
  const effective: Readonly<Record<string, boolean>> = person.effective;
  const preset = PRESETS[role];
  const usesLegacyPreset = !isReplaced(person);
  return {
    role,
    // Functions without a reason aren't sent: the page asks every few seconds.
    effective: Object.fromEntries(Object.keys(reasons).map((name) => [name, effective[name] === true])),
    reasons,
    policyRevision,
    usesLegacyPreset,
    baseGroups: usesLegacyPreset ? (preset ? [preset.id] : []) : idsOf(person, 'base'),
    additionalGroups: idsOf(person, 'additional'),
  };
}

function accountOf(person: Person, reader: Person, revision: string): AccessAccount {
  const { id, username, role, groups, overrides, effective } = person;
  const isFull = presetOf('admin').every((name) => effective[name]);
  return {
    id,
    username,
    role,
    ...(role === 'admin' && { adminMode: isFull ? 'full' : 'restricted' }),
    groupIds: groups.map((group) => group.id),
    overrides,
    canEdit: mayChange(reader, person),
    permissions: recordOf(person, revision),
  };
}

export function accessModel(roles: Roles, { member, rights }: Pick<Asking, 'member' | 'rights'>): AccessModel {
  const [revision, everybody] = [roles.revision(), roles.all()];
  const reader = everybody.find(({ id }) => id === member.id) as Person;
  const ownRecord = recordOf(reader, revision);
  const isOwner = rights.role === 'owner';
  const seesAll = rights.role !== 'moderator';
  const groups = roles.groups().map(
    (group): PermissionGroup => ({
      ...group,
      builtin: false,
      canEdit: membersOf(group.id, everybody).every((person) => mayChange(reader, person)),
      canChangeMode: isOwner,
    }),
  );
  const mine = [...ownRecord.baseGroups, ...ownRecord.additionalGroups];
  return {
    revision,
    permissions: { ...ownRecord, canCreateBaseGroup: isOwner },
    capabilities: CAPABILITIES,
    groups: [...Object.values(PRESETS), ...groups].filter(({ id }) => seesAll || mine.includes(id)),
    users: (seesAll ? everybody : [reader]).map((person) => accountOf(person, reader, revision)),
    // There is only one server, of one version: so changes hold at once.
    activation: { ready: true, reason: '' },
  };
}
