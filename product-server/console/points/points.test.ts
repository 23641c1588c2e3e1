import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { LevelPlan, XpOverview } from '../../../app/shared/console/points-actions.ts';
import type { RecentItem } from '../../../app/shared/layers/layer-actions.ts';
import type { XpState } from '../../../app/shared/levels/level-state.ts';
import { pointsFor } from '../../../app/shared/levels/levels.ts';
import type { ProfilePost } from '../../../app/shared/people/profile.ts';
import type { ServerActions } from '../../../app/shared/server-actions.ts';
import { layAccount } from '../../../tests/accounts.ts';
import { openAlone } from '../../../tests/endpoint.ts';
import { layContent } from '../../../tests/layers.ts';
import { openLayers } from '../../server-actions.ts';

async function open() {
  const server = openAlone<keyof ServerActions>(openLayers, ['Mira=owner', 'Aylin=owner', 'Tomek=moderator']);
  async function person(username: string) {
    const { id } = await layAccount(server, username, { celebrates: true });
    const { token } = server.accounts.signIn(id);
    const ask = (action: keyof ServerActions, fields: object = {}) => server.ask(action, fields, token);
    return {
      id,
      ask,
      xp: async (fields: object = {}) => (await ask('admin-xp', fields)) as unknown as XpOverview & { status: number },
      state: async () => (await ask('xp-state')) as unknown as XpState,
      levels: async () =>
        ((await ask('profile-posts', { user: id, offset: 0 })).items as ProfilePost[]).filter((post) => post.milestone)
          .length,
    };
  }
  const raise = (id: string, level: number) =>
    server.database.prepare('UPDATE level_members SET points = ? WHERE account = ?').run(pointsFor(level), id);
  const people = { mira: await person('Mira'), aylin: await person('Aylin'), tomek: await person('Tomek') };
  return { ...server, ...people, jonas: await person('Jonas'), raise };
}

test('a new weight counts for what is done from then on, and members read it', async () => {
  const server = await open();
  const { jonas, mira, tomek } = server;
  const url = 'https://shop.example/';
  layContent(server, jonas, url, { title: 'Eins' });
  const { revision } = (await mira.xp()).policy;
  const save = async (weights: object, seen = revision, who = mira) =>
    (await who.ask('admin-xp-save', { revision: seen, weights })).status;
  assert.deepEqual(
    [
      await save({ post: 51 }),
      await save({ founding: 501 }),
      await save({ post: 1.5 }),
      await save({ post: 20 }, revision, tomek),
    ],
    [400, 400, 400, 403],
  );
  assert.deepEqual(
    [await save({ post: 20, founding: 500 }), await save({ post: 20 }), await save({ post: 5 })],
    [200, 200, 409],
  );
  layContent(server, jonas, url, { title: 'Zwei' });
  const { progress } = await jonas.state();
  assert.deepEqual([progress.points, progress.rules.find(({ kind }) => kind === 'post')?.points], [40, 20]);
  assert.equal((await mira.xp({ user: jonas.id, search: 'tomek' })).account?.username, 'Jonas');
  const { community, users } = await mira.xp({ user: jonas.id, search: 'jon' });
  assert.deepEqual(
    [community.map(({ kind, count, points }) => [kind, count, points]), users.map(({ totals }) => totals.points)],
    [[['post', 2, 30]], [40]],
  );
  assert.deepEqual(
    [(await tomek.xp({ user: jonas.id })).status, (await tomek.xp({ search: 'jon' })).users.length],
    [403, 1],
  );
});

test('work is proven by the log, once for each thing that is done', async () => {
  const { database, mira, tomek, jonas } = await open();
  const { revision } = (await mira.xp()).policy;
  await mira.ask('admin-xp-save', { revision, weights: { moderation: 7 } });
  const log = database.prepare(
    `INSERT INTO operator_log (request, at, actor, action, policy, outcome, kind, target, after, before)
      VALUES (?, 0, ?, 'admin-content-report-update', '', ?, 'report', ?, ?, ?)`,
  );
  const pointsBefore = (await tomek.state()).progress.points;
  const [waits, done] = ['{"status":"open"}', '{"status":"resolved"}'];
  log.run('1', tomek.id, 'unknown', 'a', done, waits);
  database.exec("UPDATE operator_log SET outcome = 'ok' WHERE request = '1'");
  log.run('2', tomek.id, 'ok', 'a', done, waits);
  log.run('3', tomek.id, 'ok', 'b', '{"status":"working"}', waits);
  log.run('4', tomek.id, 'denied', 'c', done, waits);
  // This is only a note on what somebody else has decided.
  log.run('5', tomek.id, 'ok', 'd', done, done);
  const { progress, work, workRules } = await tomek.state();
  assert.deepEqual([progress.points - pointsBefore, work.map(({ points }) => points), workRules], [7, [7], true]);
  assert.equal((await jonas.state()).workRules, false);
  assert.deepEqual([(await tomek.xp()).ledger.length, (await mira.ask('admin-xp-reconcile-plan')).status], [1, 409]);
});

test('each level is told once, by whoever, and none while the switch is off', async () => {
  const { aylin, jonas, mira, raise, pass } = await open();
  raise(jonas.id, 3);
  const feed = async () => (await mira.xp()).publicFeed;
  const setFeed = async (enabled: boolean) =>
    (await mira.ask('admin-xp-feed-save', { revision: (await feed())?.settings.revision, enabled })).status;
  const plan = async (fields: object = {}, who = mira) =>
    (await who.ask('admin-xp-feed-plan', { user: jonas.id, ...fields })) as unknown as LevelPlan;
  const apply = async (digest: string, fields: object = {}) =>
    (await mira.ask('admin-xp-feed-apply', { user: jonas.id, ...fields, digest, confirmed: true })).status;
  const news = async () => {
    pass(1000);
    const { recent } = await jonas.ask('dashboard', { pageIds: [] });
    return (recent as RecentItem[]).length;
  };

  assert.equal(await setFeed(false), 200);
  await jonas.ask('xp-seen', { level: 1, anonymous: false });
  assert.deepEqual([await jonas.levels(), (await plan()).users[0]?.eligible], [0, false]);
  await setFeed(true);
  const now = await plan();
  assert.deepEqual(
    [await apply(now.digest), await apply(now.digest), await jonas.levels(), await news()],
    [200, 200, 1, 1],
  );
  await jonas.ask('xp-seen', { level: 3, anonymous: false });
  assert.equal(await jonas.levels(), 2, 'only the second level was still to be told');
  await setFeed(false);
  assert.deepEqual([await jonas.levels(), await news()], [0, 0]);
  await setFeed(true);

  const allLevels = { mode: 'profile-levels', through: 3 };
  const missingLevels = await plan(allLevels);
  assert.deepEqual(
    missingLevels.posts.map(({ existing, eligible }) => [existing, eligible]),
    [
      [false, true],
      [true, false],
      [true, false],
    ],
  );
  await jonas.ask('xp-save', { publicMilestones: false });
  assert.equal(await apply(missingLevels.digest, allLevels), 409);
  const asked = { ...allLevels, ownRequest: true };
  assert.equal((await plan(asked)).posts[0]?.eligible, false, 'it is somebody else’s choice');
  await jonas.ask('xp-save', { publicMilestones: true });
  assert.deepEqual([await apply(missingLevels.digest, allLevels), await jonas.levels(), await news()], [200, 3, 1]);

  await jonas.ask('prefs', { prefs: { websiteVisible: false, layerVisible: false } });
  raise(jonas.id, 4);
  await jonas.ask('xp-seen', { level: 4 });
  await jonas.ask('prefs', { prefs: { websiteVisible: true } });
  assert.equal((await plan()).users[0]?.eligible, false, 'they reached it unseen');

  raise(aylin.id, 1);
  await aylin.ask('xp-save', { publicMilestones: false });
  const own = { user: aylin.id, mode: 'profile-levels', through: 1, ownRequest: true };
  assert.deepEqual([(await plan(own)).posts[0]?.eligible, (await plan(own, aylin)).posts[0]?.eligible], [false, true]);
});
