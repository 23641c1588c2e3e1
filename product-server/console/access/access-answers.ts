// What operators are answered about rights: who has which and why, and changes of groups and exceptions.
import { array, maxLength, object, picklist, pipe, record, regex, string } from 'valibot';
import {
  type ACCESS_ACTIONS,
  type AccessActions,
  GROUP_MODES,
  GROUP_NAME,
  OVERRIDES,
} from '../../../app/shared/console/access-actions.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import { id } from '../../schemas.ts';
import { changedMeanwhile } from '../../settings.ts';
import type { Area } from '../console-answers.ts';
import type { ActingOperator } from '../operators.ts';
import { accessModel, membersOf } from './access-model.ts';
import { difference, type Grants, type Group, isDelegable, mayChange, touched } from './policy.ts';

const refuse = (message: string) => Refused.of(message, 403);
const revision = pipe(string(), regex(/^[0-9a-f]{64}$/));
const group = pipe(string(), regex(/^group-[0-9a-f]{32}$/));
const names = array(pipe(string(), maxLength(100)));

/** Nobody gives or takes away what they don't have. */
function refuseNotOwned({ rights }: ActingOperator, functions: readonly string[]): void {
  const effective: Readonly<Record<string, boolean>> = rights.effective;
  if (functions.some((name) => !effective[name])) {
    throw refuse('Du kannst nur Funktionen vergeben oder entziehen, die du selbst hast.');
  }
}
function refuseFixed(functions: readonly string[]): void {
  if (!functions.every(isDelegable)) throw refuse('Diese Funktion lässt sich nicht einzeln vergeben oder entziehen.');
}

/**
 * Gives the rights as the log keeps them. Functions are no keys there: some have names that readers of the log protect.
 */
const rightsForLog = ({ groups, overrides }: Grants) => {
  const those = (wanted: string) => Object.keys(overrides).filter((name) => overrides[name] === wanted);
  return { groups: groups.map(({ name }) => name), allowed: those('allow'), withdrawn: those('deny') };
};

export function accessArea({ operators, accounts }: Ground): Area<AccessActions, typeof ACCESS_ACTIONS> {
  const { roles } = operators;

  function saveGroup(groupChange: AccessActions['admin-access-group-save']['in'], acting: ActingOperator): void {
    const { member, rights, log } = acting;
    const target = { kind: 'group', id: groupChange.id };
    log(target);
    const name = groupChange.name.trim();
    if (!name) throw Refused.of('Die Gruppe braucht einen Namen.');
    const oldGroup = roles.groups().find(({ id }) => id === groupChange.id);
    const offered = (name: string) => isDelegable(name) && rights.effective[name];
    const kept = oldGroup?.grants.filter((name) => !offered(name)) ?? [];
    const newGroup: Group = {
      id: groupChange.id,
      name,
      mode: groupChange.mode,
      grants: [...new Set([...kept, ...groupChange.grants])],
    };
    const changes = difference(oldGroup?.grants ?? [], newGroup.grants);
    // After a lost answer, the same change comes again.
    if (oldGroup && oldGroup.name === name && oldGroup.mode === newGroup.mode && changes.length === 0) return;
    if (groupChange.revision !== roles.revision()) throw changedMeanwhile();
    const others = membersOf(groupChange.id, roles.all());
    if (!others.every((other) => mayChange({ id: member.id, role: rights.role }, other))) {
      throw refuse('Zu dieser Gruppe gehören Konten, deren Rechte du nicht ändern darfst.');
    }
    if (rights.role !== 'owner' && newGroup.mode !== (oldGroup?.mode ?? 'additional')) {
      throw refuse('Eigene Grundrechte legt nur der Inhaber fest.');
    }
    refuseFixed(changes);
    refuseNotOwned(acting, changes);
    roles.saveGroup(newGroup);
    const state = ({ name, mode, grants }: Group) => ({ name, mode, grants });
    log(target, oldGroup && state(oldGroup), state(newGroup));
  }

  function saveUser(userChange: AccessActions['admin-access-user-save']['in'], acting: ActingOperator): void {
    const { member, rights, log } = acting;
    const target = { kind: 'user', id: userChange.id };
    log(target);
    if (!accounts.find(userChange.id)) throw Refused.of('Dieses Konto gibt es nicht mehr.', 404);
    const colleague = roles.all().find(({ id }) => id === userChange.id);
    if (!colleague) throw refuse('Dieses Konto hat keine Verwaltungsrolle. Gib ihm zuerst eine.');
    if (!mayChange({ id: member.id, role: rights.role }, colleague)) {
      throw refuse('Die Rechte dieses Kontos darfst du nicht ändern.');
    }
    const groups = roles.groups().filter(({ id }) => userChange.groupIds.includes(id));
    if (groups.length !== new Set(userChange.groupIds).size) throw Refused.of('Eine der Gruppen gibt es nicht.');
    const overrides = Object.entries({ ...colleague.overrides, ...userChange.overrides }).filter(
      (entry): entry is [string, 'allow' | 'deny'] => entry[1] !== 'inherit',
    );
    const newRights: Grants = { groups, overrides: Object.fromEntries(overrides) };
    const exceptions = touched(colleague.role, { ...colleague, groups }, newRights);
    const changes = touched(colleague.role, colleague, newRights);
    const moved = difference(
      colleague.groups.map(({ id }) => id),
      userChange.groupIds,
    );
    if (moved.length === 0 && exceptions.length === 0) return;
    if (userChange.revision !== roles.revision()) throw changedMeanwhile();
    refuseFixed(exceptions);
    refuseNotOwned(acting, changes);
    roles.giveBeside(colleague, newRights);
    log(target, rightsForLog(colleague), rightsForLog(newRights));
  }

  return {
    answers: {
      'admin-access': { takes: object({}), run: (_, operator) => accessModel(roles, operator) },
      'admin-access-groups': {
        takes: object({}),
        run(_, operator) {
          const { revision, groups } = accessModel(roles, operator);
          return { revision, groups };
        },
      },
      'admin-access-group-save': {
        takes: object({
          id: group,
          name: pipe(string(), maxLength(GROUP_NAME)),
          mode: picklist(GROUP_MODES),
          grants: names,
          revision,
        }),
        run(wanted, acting) {
          saveGroup(wanted, acting);
          return {};
        },
      },
      'admin-access-user-save': {
        takes: object({ id, groupIds: array(group), overrides: record(string(), picklist(OVERRIDES)), revision }),
        run(wanted, acting) {
          saveUser(wanted, acting);
          return {};
        },
      },
    },
  };
}
