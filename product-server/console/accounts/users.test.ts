import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AdminUserRow, GuestRow, UserDetail } from '../../../app/shared/console/users-actions.ts';
import type { ServerActions } from '../../../app/shared/server-actions.ts';
import { layAccount } from '../../../tests/accounts.ts';
import { askAt, openAlone } from '../../../tests/endpoint.ts';
import { layContent, layPresence } from '../../../tests/layers.ts';
import { pay } from '../../../tests/paying.ts';
import { openChat } from '../../chat/actions.ts';
import { guestOf } from '../../chat/guests.ts';
import { openLayers } from '../../server-actions.ts';

const url = 'https://shop.example/';

async function openUsers() {
  const server = openAlone<keyof ServerActions>(openLayers, ['Mira=owner', 'Adm=admin']);
  const mira = await layAccount(server, 'Mira');
  server.pass(1000);
  const admin = await layAccount(server, 'Adm');
  server.pass(1000);
  const jonas = await layAccount(server, 'Jonas');
  const [owner, adm] = [mira, admin].map(({ id }) => server.accounts.signIn(id).token);
  const users = async (fields: object, token = owner) => {
    const { items = [] } = await server.ask('admin-users', { offset: 0, ...fields }, token);
    return items as AdminUserRow[];
  };
  const names = async (fields: object) => (await users(fields)).map(({ username }) => username);
  const jonasNow = async () => (await users({ search: 'jonas' }))[0] ?? assert.fail();
  return { ...server, mira, admin, jonas, owner, adm, users, names, jonasNow };
}

test('accounts are found by what they are called, by role, presence and block', async () => {
  const { names, users, adm, jonas, mira, owner, ask, restrictions, pass, layers, database, ...server } =
    await openUsers();
  assert.deepEqual(await names({}), ['Jonas', 'Adm', 'Mira']);
  for (const [search, found] of [
    ['JON', ['Jonas']],
    ['mira@post', ['Mira']],
    // Each report writes names like this.
    ['@Jonas', ['Jonas']],
    ['example jon', ['Jonas']],
    ['mira jonas', []],
    [jonas.id, ['Jonas']],
    // The words are no pattern.
    ['%', []],
    ['_', []],
  ] as const) {
    assert.deepEqual(await names({ search }), found, search);
  }
  const place = { ...server, layers } as never;
  layPresence(place, jonas, url);
  pass(45_000);
  layPresence(place, mira, url, { visible: false });
  restrictions.add(`u:${jonas.id}`, { reason: 'Werbung', until: null });
  database.prepare('INSERT INTO moderator_applications VALUES (?, ?, 0)').run(jonas.id, 'Ich lese ohnehin alles.');
  for (const [filter, found] of [
    ['online', ['Jonas']],
    ['admin', ['Adm']],
    ['moderator', []],
    ['owner', ['Mira']],
    ['blocked', ['Jonas']],
    ['moderator-applications', ['Jonas']],
  ] as const) {
    assert.deepEqual(await names({ filter }), found, filter);
  }
  pass(16_000);
  assert.deepEqual(await names({ filter: 'online' }), []);
  const applications = { filter: 'moderator-applications', offset: 0 };
  assert.equal((await ask('admin-users', applications, adm)).status, 403);
  assert.equal((await ask('admin-users', applications, owner)).status, 200);
  // Among thousands, nobody turns pages to somebody whose name they know.
  await layAccount(server, 'Miranda');
  assert.deepEqual(await names({ search: 'mira' }), ['Mira', 'Miranda']);
});

test('somebody who saw an older state changes nothing, and a role leaves a block as it is', async () => {
  const { ask, owner, jonas, mira, jonasNow, restrictions, accounts, operators } = await openUsers();
  const { revision } = await jonasNow();
  const update = async (change: object) => {
    const fields = { user: jonas.id, revision, role: 'moderator', blocked: false, ...change };
    return (await ask('admin-user-update', fields, owner)).status;
  };
  restrictions.add(`u:${jonas.id}`, { reason: 'Werbung', until: null });
  assert.equal(await update({}), 409);
  const now = { revision: (await jonasNow()).revision, blocked: true };
  // The answer was lost, and it comes again.
  assert.deepEqual([await update(now), await update(now)], [200, 200]);
  assert.equal(restrictions.of(`u:${jonas.id}`)?.reason, 'Werbung');
  assert.equal(operators.rightsOf(jonas).role, 'moderator');
  assert.equal(await update({ revision: (await jonasNow()).revision }), 200);
  const { token } = accounts.signIn(jonas.id);
  assert.equal(await update({ revision: (await jonasNow()).revision, blocked: true }), 200);
  assert.equal(accounts.memberOf(token), undefined);
  assert.equal(await update({ user: mira.id }), 403);
});

test('what people pay for is told to who can shut them out, and to nobody else', async () => {
  const server = openAlone<keyof ServerActions>(openLayers, ['Adm=admin', 'Mod=moderator']);
  const jonas = await layAccount(server, 'Jonas');
  pay(server, jonas.id);
  const contractsShown = [];
  for (const name of ['Adm', 'Mod']) {
    const { token } = server.accounts.signIn((await layAccount(server, name)).id);
    const { items } = await server.ask('admin-users', { search: 'jonas', offset: 0 }, token);
    const { user } = await server.ask('admin-user-detail', { user: jonas.id }, token);
    contractsShown.push([(items as AdminUserRow[])[0], user as AdminUserRow].map((row) => row?.contracts));
  }
  const contracts = [{ organization: null, paidUntil: Date.parse('2026-06-04T21:59:59Z') / 1000 }];
  assert.deepEqual(contractsShown, [
    [contracts, contracts],
    [undefined, undefined],
  ]);
});

test('what somebody published is told by days and kinds, and nothing private', async () => {
  const server = await openUsers();
  const { ask, owner, adm, jonas, accounts, pass } = server;
  const { token } = accounts.signIn(jonas.id);
  const say = (action: keyof ServerActions, fields: object) => ask(action, { anonymous: false, ...fields }, token);
  layContent(server, jonas, url, { title: 'Schuhe', body: 'Rote' });
  // At 22:30 in Greenwich, it is the next day in Berlin.
  pass(10.5 * 3_600_000);
  const page = layContent(server, server.mira, url, { type: 'image', title: 'Bild' });
  await say('comment', { asModerator: false, content: page, parent: null, body: 'Schön' });
  pass(1000);
  await say('profile-post-save', { body: 'Für Freunde', audience: 'friends', files: [] });
  await say('profile-post-save', { body: 'Für alle', audience: 'public', files: [] });
  await say('rating-set', { kind: 'content', target: page, values: { clear: 4, respectful: 5 } });

  const detail = (await ask('admin-user-detail', { user: jonas.id }, owner)) as unknown as UserDetail;
  const { posts, comments, profilePosts, ratings, photos } = detail.counts;
  assert.deepEqual([posts, comments, profilePosts, ratings, photos], [1, 1, 1, 1, 0]);
  assert.deepEqual([detail.activePublishingDays, detail.days.length], [2, 30]);
  assert.deepEqual(detail.days.slice(-3), [
    { day: '03.05.', count: 0 },
    { day: '04.05.', count: 1 },
    { day: '05.05.', count: 2 },
  ]);
  assert.doesNotMatch(JSON.stringify(detail), /Für Freunde/);
  assert.deepEqual(
    detail.recent.map(({ type }) => type),
    ['Chronikbeitrag', 'Kommentar', 'Beitrag'],
  );
  const [rated] = detail.ratings;
  assert.deepEqual([rated?.kind, rated?.target, rated?.stars], ['Beitrag', 'Bild', 4.5]);

  const motivation = 'Ich lese ohnehin alles.';
  server.database.prepare('INSERT INTO moderator_applications VALUES (?, ?, 0)').run(jonas.id, motivation);
  const application = async (token = owner) =>
    (await ask('admin-user-detail', { user: jonas.id }, token)).moderatorApplication;
  assert.deepEqual(await application(), { motivation, submittedAt: '1970-01-01T00:00:00.000Z' });
  assert.equal(await application(adm), undefined);
  server.operators.roles.give(jonas.id, 'moderator');
  assert.equal(await application(), undefined);
});

test('whoever is shut out is gone at once, as a guest too, until somebody lifts that', async () => {
  const server = await openUsers();
  const { ask, owner, adm, mira, admin, jonas, accounts, connections, pass } = server;
  const chat = askAt<'hello' | 'poll' | 'dispatch'>(openChat(server));
  const [key, other] = ['1'.repeat(64), '2'.repeat(64)];
  const enter = async (guestKey: string, token?: string) => (await chat('hello', { guestKey }, token)).status;
  const restrict = async (peer: string, change: object = {}, token = adm) => {
    const fields = { peer, blocked: true, reason: 'Werbung', duration: 'day', network: false, ...change };
    return (await ask('admin-restrict', fields, token)).status;
  };
  const guests = async (fields: object = {}) => {
    const reply = await ask('admin-guests', { offset: 0, ...fields }, owner);
    return { counts: reply.counts, items: reply.items as GuestRow[] };
  };

  const { token } = accounts.signIn(jonas.id);
  assert.equal(await enter(key, token), 200);
  assert.equal((await guests()).items.length, 0);
  const { session } = await chat('hello', { guestKey: other });
  await chat('dispatch', { session, since: 0, message: { type: 'profile', name: 'Özlem' } });
  const [guest] = (await guests({ search: 'özl' })).items;
  assert.deepEqual([guest?.name, guest?.online, guest?.blocked], ['Özlem', true, false]);

  for (const [peer, by, status] of [
    [`u:${mira.id}`, adm, 403],
    [`u:${admin.id}`, adm, 403],
    [`u:${'0'.repeat(32)}`, adm, 404],
    [`g:${'0'.repeat(32)}`, adm, 404],
    [`u:${jonas.id}`, token, 403],
  ] as const) {
    assert.equal(await restrict(peer, {}, by), status, peer);
  }
  // This is the same app, before he signed in.
  assert.equal(await enter(key), 200);
  assert.equal(await restrict(`u:${jonas.id}`), 200);
  assert.deepEqual(
    [...connections.all()].map(({ name }) => name),
    ['Özlem'],
  );
  assert.equal(accounts.memberOf(token), undefined);
  assert.deepEqual([await enter(key), await enter(other)], [403, 200]);
  // The log tells whom it was about, also where a guest of theirs is let in.
  const shown = (await guests({ search: guestOf(key) })).items[0];
  assert.deepEqual([shown?.blocked, shown?.restrictionPeer], [true, `u:${jonas.id}`]);
  // The block can be lifted at the account, or at the guest who appeals.
  for (const peer of [`u:${jonas.id}`, guestOf(key)]) {
    assert.equal(await restrict(`u:${jonas.id}`), 200);
    assert.equal(await restrict(peer, { blocked: false }), 200);
    assert.equal(server.restrictions.of(guestOf(key)), undefined, peer);
  }
  assert.equal(await enter(key), 200);

  // Two saw that somebody was free, and each shuts them out: the longer block holds, with its reason.
  const statuses = [];
  for (const change of [{ duration: 'month', reason: 'Betrug' }, {}, { duration: 'permanent', reason: '' }]) {
    statuses.push(await restrict(`u:${jonas.id}`, change));
  }
  assert.deepEqual([statuses, server.restrictions.of(`u:${jonas.id}`)?.reason], [[200, 409, 200], 'Betrug']);
  // Nobody lifts a block that they haven't seen either.
  const { block: seen } = await server.jonasNow();
  const lifts = [{ ...seen, reason: 'Werbung' }, { ...seen, until: 1 }, null, seen, seen].map((seen) => ({ seen }));
  const lifted = [];
  for (const change of lifts) lifted.push(await restrict(`u:${jonas.id}`, { blocked: false, ...change }));
  assert.deepEqual(lifted, [409, 409, 409, 200, 200]);
  const lastRows = 'SELECT outcome FROM operator_log ORDER BY number DESC LIMIT 2';
  const outcomes = server.database
    .prepare(lastRows)
    .all()
    .map(({ outcome }) => outcome);
  assert.deepEqual(outcomes, ['denied', 'ok'], 'one of them has lifted it');

  // The end comes by itself, and what holds until it is lifted goes with that.
  const id = guest?.id ?? '';
  assert.equal(await restrict(id), 200);
  assert.equal(await enter(other), 403);
  pass(86_400_001);
  assert.equal(await enter(other), 200);

  // The network from which the last one came is shut, too: known people still come in.
  const [third, fourth] = ['3'.repeat(64), '4'.repeat(64)];
  assert.equal(await restrict(id, { network: true }), 200);
  assert.deepEqual(
    [await enter(third), await enter(key), await enter(third, accounts.signIn(jonas.id).token)],
    [403, 200, 200],
  );
  assert.equal(await restrict(id, { blocked: false }), 200);
  assert.equal(await enter(third), 200);
  pass(2 * 86_400_000);
  assert.equal(await restrict(id, { network: true }), 409);
  assert.deepEqual([await enter(other), await enter(fourth)], [200, 200]);

  pass(91 * 86_400_000);
  const { items, counts } = await guests();
  assert.deepEqual([items.length, counts], [0, { active: 0, inactive: 4 }]);
  assert.equal((await guests({ search: 'özlem' })).items.length, 1);

  // Somebody who was shut out may become an owner by the server's start.
  server.restrictions.add(`u:${mira.id}`, { reason: '', until: null });
  assert.equal(await restrict(`u:${mira.id}`, { blocked: false }), 200);
});
