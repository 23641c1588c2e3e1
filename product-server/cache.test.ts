import assert from 'node:assert/strict';
import { test } from 'node:test';
import { object } from 'valibot';
import type { ServerActions } from '../app/shared/server-actions.ts';
import { layAccount } from '../tests/accounts.ts';
import { openAlone } from '../tests/endpoint.ts';
import { inTransaction } from './migrations.ts';
import { whole } from './schemas.ts';
import { openLayers } from './server-actions.ts';

const openRoom = async () => {
  const server = openAlone<keyof ServerActions>(openLayers);
  const [mira, jonas, lea] = await Promise.all(['Mira', 'Jonas', 'Lea'].map((name) => layAccount(server, name)));
  assert(mira && jonas && lea);
  return { ...server, mira, jonas, lea };
};

test('the next look at what is new shows what came, was read, withdrawn or blocked, and whose account is gone', async () => {
  const { accounts, ask, blockedPeople, layers, membership, pass, mira, jonas, lea } = await openRoom();
  const { token } = accounts.signIn(mira.id);
  const look = async () => {
    const { items, unread } = await ask('notifications', {}, token);
    const names = (items as { username: string; verifiedMembership?: object }[]).map(({ username }) => username);
    return [...names, unread];
  };
  const tell = (actor: string, about: string) =>
    layers.notifications.add({ account: mira.id, kind: 'friends', actor, about });
  const [her, him, other] = [`u:${mira.id}`, `u:${jonas.id}`, `u:${lea.id}`];
  assert.deepEqual(await look(), [0]);
  const steps: readonly (readonly [() => unknown, readonly unknown[]])[] = [
    [() => tell(jonas.id, 'a'), ['Jonas', 1]],
    [() => tell(lea.id, 'b'), ['Lea', 'Jonas', 2]],
    [() => layers.notifications.answered(mira.id, 'a'), ['Lea', 'Jonas', 1]],
    [() => blockedPeople.set(her, other, true), ['Jonas', 0]],
    [() => blockedPeople.set(her, other, false), ['Lea', 'Jonas', 1]],
    [() => layers.notifications.withdraw('b'), ['Jonas', 0]],
    [() => blockedPeople.set(him, her, true), ['Jonas', 0]],
    [() => accounts.remove(jonas.id), [0]],
  ];
  for (const [change, expected] of steps) {
    change();
    assert.deepEqual(await look(), expected, String(change));
  }

  tell(lea.id, 'c');
  await look();
  membership.institutions.create(lea.id, { name: 'Verlag', kind: 'publisher', employees: 3, color: 'rose' });
  pass(60_000);
  const [notice] = (await ask('notifications', {}, token)).items as { organization?: { name: string } }[];
  assert.equal(notice?.organization?.name, 'Verlag');
});

test('what is remembered of blocks, marks and settings changes at once, and never keeps what was rolled back', async () => {
  const { accounts, blockedPeople, database, membership, settings, mira, jonas } = await openRoom();
  const weight = settings.of('weight', object({ weight: whole(1, 10) }), { weight: 3 });
  const [her, him] = [`u:${mira.id}`, `u:${jonas.id}`];
  const now = () => [
    blockedPeople.of(her).length,
    blockedPeople.between(him, her),
    membership.badges.of(mira.id).organization?.name,
    weight.now().values.weight,
  ];
  const change = () => {
    blockedPeople.set(her, him, true);
    membership.institutions.create(mira.id, { name: 'Verlag', kind: 'publisher', employees: 3, color: 'rose' });
    weight.change(weight.now().revision, { weight: 5 });
    return now();
  };
  const [before, after] = [
    [0, false, undefined, 3],
    [1, true, 'Verlag', 5],
  ];
  assert.deepEqual(now(), before);
  assert.throws(() =>
    inTransaction(database, () => {
      assert.deepEqual(change(), after);
      throw new Error('Too late');
    }),
  );
  assert.deepEqual(now(), before);
  assert.deepEqual([change(), now()], [after, after]);
  accounts.remove(jonas.id);
  assert.deepEqual(now(), [0, false, 'Verlag', 5]);
});
