import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AccessModel, Override, PermissionGroup } from '../../../app/shared/console/access-actions.ts';
import type { ServerActions } from '../../../app/shared/server-actions.ts';
import { layAccount } from '../../../tests/accounts.ts';
import { openAlone } from '../../../tests/endpoint.ts';
import { openLayers } from '../../server-actions.ts';
import { isDelegable, RIGHT_NAMES } from './policy.ts';

const PEOPLE = ['Mira', 'Olga', 'Adm', 'Ada', 'Mona', 'Moe', 'Uwe'] as const;
type Name = (typeof PEOPLE)[number];
const ROLES = ['Mira=owner', 'Olga=owner', 'Adm=admin', 'Ada=admin', 'Mona=moderator', 'Moe=moderator'];
const groupId = (digit: number | string) => `group-${String(digit).repeat(32)}`;

async function openAccess() {
  const server = openAlone<keyof ServerActions>(openLayers, ROLES);
  const ids = {} as Record<Name, string>;
  const tokens = {} as Record<Name, string>;
  for (const name of PEOPLE) {
    ids[name] = (await layAccount(server, name)).id;
    tokens[name] = server.accounts.signIn(ids[name]).token;
  }
  const { ask, operators } = server;
  const model = async (name: Name) => (await ask('admin-access', {}, tokens[name])) as unknown as AccessModel;
  const revision = () => operators.roles.revision();
  const saveGroup = async (by: Name, group: Partial<PermissionGroup>) => {
    const usual = { id: groupId(1), name: 'Feedback', mode: 'additional', grants: [], revision: revision() };
    return (await ask('admin-access-group-save', { ...usual, ...group }, tokens[by])).status;
  };
  const saveUser = async (by: Name, name: Name, groupIds: string[], overrides: Record<string, Override> = {}) => {
    const fields = { id: ids[name], groupIds, overrides, revision: revision() };
    return (await ask('admin-access-user-save', fields, tokens[by])).status;
  };
  const has = (name: Name, right: string) =>
    (operators.rightsOf({ id: ids[name] }).effective as Record<string, boolean>)[right] === true;
  return { ...server, ids, tokens, model, revision, saveGroup, saveUser, has };
}

test('groups replace or add to what a role brings, exceptions come last, and everybody can still show who they are', async () => {
  const { saveGroup, saveUser, has, model, ids, operators } = await openAccess();
  const reason = async (right: string) => {
    const { users } = await model('Mira');
    return users.find(({ id }) => id === ids.Mona)?.permissions.reasons[right];
  };
  assert.equal(await reason('moderation-delete'), 'Rollenvorlage Moderator');
  assert.equal(await saveGroup('Mira', { grants: ['admin-activity'] }), 200);
  assert.equal(
    await saveGroup('Mira', {
      id: groupId(2),
      name: 'Nur lesen',
      mode: 'base',
      grants: ['admin-access', 'admin-users'],
    }),
    200,
  );
  assert.equal(await saveUser('Mira', 'Mona', [groupId(1)]), 200);
  assert.deepEqual([has('Mona', 'admin-activity'), has('Mona', 'moderation-delete')], [true, true]);
  assert.equal(await reason('admin-activity'), 'Gruppe Feedback');
  assert.equal(await saveUser('Mira', 'Mona', [groupId(1), groupId(2)]), 200);
  assert.deepEqual(
    ['admin-activity', 'admin-users', 'moderation-delete', 'admin-twofactor-verify', 'admin-control-access'].map(
      (right) => has('Mona', right),
    ),
    [true, true, false, true, true],
  );
  assert.equal(
    await saveUser('Mira', 'Mona', [groupId(1), groupId(2)], { 'admin-users': 'deny', 'admin-guests': 'allow' }),
    200,
  );
  assert.deepEqual([has('Mona', 'admin-users'), has('Mona', 'admin-guests')], [false, true]);
  assert.equal(await reason('admin-users'), 'Persönlich entzogen');

  const { users, groups } = await model('Mona');
  assert.deepEqual(
    [users.map(({ id }) => id), groups.map(({ name }) => name)],
    [[ids.Mona], ['Feedback', 'Nur lesen']],
  );
  // What was given beside the earlier role ends with it.
  operators.roles.give(ids.Mona, 'moderator');
  assert.equal(has('Mona', 'admin-users'), false);
  operators.roles.give(ids.Mona, 'admin');
  operators.roles.give(ids.Mona, 'moderator');
  assert.deepEqual([has('Mona', 'admin-users'), has('Mona', 'admin-activity')], [true, false]);
});

test('somebody who saw an older state changes nothing, and what an editor does not offer stays', async () => {
  const { ask, tokens, ids, revision, saveGroup, saveUser, model, has, log } = await withLog();
  const revisionBefore = revision();
  const group = { id: groupId(1), name: 'Feedback', mode: 'additional', grants: ['admin-activity'] };
  const save = (fields: object = {}) =>
    ask('admin-access-group-save', { ...group, revision: revisionBefore, ...fields }, tokens.Mira);
  // The first answer was lost.
  assert.deepEqual([(await save()).status, (await save()).status], [200, 200]);
  assert.equal((await save({ name: 'Andere' })).status, 409);
  assert.notEqual(revision(), revisionBefore);
  assert.equal((await model('Mira')).permissions.policyRevision, revision());
  assert.match(revision(), /^[0-9a-f]{64}$/);

  // An administrator without this function saves the group, and the exceptions, as they see them.
  assert.equal(await saveUser('Mira', 'Adm', [], { 'admin-activity': 'deny' }), 200);
  assert.equal(await saveGroup('Adm', { name: 'Rückmeldungen', grants: ['admin-users'] }), 200);
  assert.equal(await saveUser('Mira', 'Moe', [], { 'admin-activity': 'allow' }), 200);
  assert.equal(await saveUser('Adm', 'Moe', [], { 'admin-users': 'deny' }), 200);
  assert.deepEqual([has('Moe', 'admin-activity'), has('Moe', 'admin-users')], [true, false]);
  const saved = (await model('Mira')).groups.find(({ id }) => id === groupId(1));
  assert.deepEqual(saved?.grants, ['admin-activity', 'admin-users']);
  assert.deepEqual(log().at(-1), {
    outcome: 'ok',
    target: ids.Moe,
    before: { groups: [], allowed: ['admin-activity'], withdrawn: [] },
    after: { groups: [], allowed: ['admin-activity'], withdrawn: ['admin-users'] },
  });
});

async function withLog() {
  const server = await openAccess();
  const rows = server.database.prepare('SELECT outcome, target, before, after FROM operator_log ORDER BY number');
  const log = () =>
    rows.all().map(({ outcome, target, before, after }) => {
      return { outcome, target, before: JSON.parse(String(before)), after: JSON.parse(String(after)) };
    });
  return { ...server, log };
}

/** Two administrators who may do less than others of their role share groups with those beside and below them. */
test('whoever changes rights gives nobody, and least of all themselves, what they do not have', async () => {
  const { saveGroup, saveUser, operators, ids } = await openAccess();
  const allGroups = [groupId(1), groupId(2), groupId(3)];
  const nothing = Object.fromEntries(RIGHT_NAMES.filter(isDelegable).map((name) => [name, 'inherit' as const]));
  const begin = async () => {
    for (const name of ['Adm', 'Ada', 'Mona', 'Moe'] as const) await saveUser('Mira', name, [], nothing);
    await saveGroup('Mira', { id: groupId(1), name: 'Mit mir', grants: ['admin-users'] });
    const few = ['admin-access', 'admin-access-user-save', 'admin-access-group-save', 'admin-users'];
    await saveGroup('Mira', { id: groupId(2), name: 'Wenig', mode: 'base', grants: few });
    await saveGroup('Mira', { id: groupId(3), name: 'Viel', grants: ['admin-restrict', 'admin-activity'] });
    for (const name of ['Adm', 'Moe'] as const)
      assert.equal(await saveUser('Mira', name, [groupId(1), groupId(2)]), 200);
    assert.equal(
      await saveUser('Mira', 'Mona', [], { 'admin-access-user-save': 'allow', 'admin-access-group-save': 'allow' }),
      200,
    );
  };
  const rightsNow = () =>
    Object.fromEntries(PEOPLE.map((name) => [name, operators.rightsOf({ id: ids[name] }).effective]));
  const changes = [
    ...PEOPLE.flatMap((other) => [
      ...['admin-restrict', 'admin-users', 'admin-user-update', 'admin-twofactor-status'].flatMap((right) =>
        (['allow', 'deny'] as const).map((override) => (by: Name) => saveUser(by, other, [], { [right]: override })),
      ),
      ...allGroups.map((group) => (by: Name) => saveUser(by, other, [group])),
      (by: Name) => saveUser(by, other, []),
    ]),
    ...allGroups.flatMap((id) =>
      (['base', 'additional'] as const).map(
        (mode) => (by: Name) => saveGroup(by, { id, mode, grants: ['admin-restrict', 'admin-users', 'admin-guests'] }),
      ),
    ),
    ...allGroups.map((id) => (by: Name) => saveGroup(by, { id, grants: [] })),
    (by: Name) => saveGroup(by, { id: groupId(4), mode: 'base', grants: ['admin-users'] }),
    (by: Name) => saveGroup(by, { id: groupId(4), grants: ['admin-user-update'] }),
  ];
  const accepted: Record<string, number> = {};
  const rank = { owner: 3, admin: 2, moderator: 1, user: 0 };
  for (const by of PEOPLE) {
    await begin();
    for (const change of changes) {
      const before = rightsNow();
      const [own, { role }] = [before[by], operators.rightsOf({ id: ids[by] })];
      const status = await change(by);
      assert.ok([200, 403].includes(status), `${by}: ${status}`);
      accepted[by] = (accepted[by] ?? 0) + Number(status === 200);
      const after = rightsNow();
      for (const other of PEOPLE) {
        const differ = RIGHT_NAMES.filter((right) => before[other]?.[right] !== after[other]?.[right]);
        if (differ.length === 0) continue;
        assert.ok(rank[role] > rank[operators.rightsOf({ id: ids[other] }).role], `${by} changed ${other}`);
        assert.deepEqual(
          differ.filter((right) => !own?.[right]),
          [],
          `${by} had less than ${other} now`,
        );
      }
    }
  }
  assert.deepEqual([accepted.Uwe, accepted.Mira === accepted.Olga], [0, true]);
  assert.ok(Number(accepted.Mira) > Number(accepted.Ada) && Number(accepted.Ada) > Number(accepted.Adm));
});
