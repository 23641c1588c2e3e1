import assert from 'node:assert/strict';
import { test } from 'node:test';
import { versionOf } from '../../app/shared/changed-elsewhere.ts';
import type { RecentItem } from '../../app/shared/layers/layer-actions.ts';
import type { AvatarRecord } from '../../app/shared/layers/layer-contents.ts';
import { LEARNING_PROGRAMS } from '../../app/shared/levels/level-actions.ts';
import type { XpState } from '../../app/shared/levels/level-state.ts';
import { benefitsOf, LEVEL_NAMES, levelFor, pointsFor, standingAt } from '../../app/shared/levels/levels.ts';
import type { OpenProfile, ProfilePost } from '../../app/shared/people/profile.ts';
import type { ServerActions } from '../../app/shared/server-actions.ts';
import { layAccount } from '../../tests/accounts.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { layContent, layLayer, layMedia } from '../../tests/layers.ts';
import { migrateAll } from '../all-migrations.ts';
import { openMessages } from '../chat/messages.ts';
import { openLayers } from '../server-actions.ts';
import { openLevelStore } from './store.ts';

type Action = keyof ServerActions;
const url = 'https://shop.example/';
const PICTURE = new Uint8Array(Buffer.from('GIF89a'));

async function openLevels() {
  const server = openAlone<Action>(openLayers);
  async function person(username: string) {
    const { id } = await layAccount(server, username, { celebrates: true });
    const { token } = server.accounts.signIn(id);
    const ask = (action: Action, fields: object = {}) => server.ask(action, { anonymous: false, ...fields }, token);
    const state = async () => (await ask('xp-state')) as unknown as XpState;
    return {
      id,
      ask,
      state,
      points: async () => (await state()).progress.points,
      posts: async () => (await ask('profile-posts', { user: id, offset: 0 })).items as ProfilePost[],
    };
  }
  /** Gives an account the points that a level needs. */
  const raise = (id: string, level: number) =>
    server.database.prepare('UPDATE level_members SET points = ? WHERE account = ?').run(pointsFor(level), id);
  return { server, person, raise, mira: await person('Mira'), jonas: await person('Jonas') };
}

test('levels begin where they should, and bring what they promise', () => {
  const begins = [1, 2, 3, 4, 8, 20].map(pointsFor);
  assert.deepEqual(begins, [16, 125, 422, 1000, 8000, 125_000]);
  assert.deepEqual([15, 16, 421, 422, 124_999, 999_999].map(levelFor), [0, 1, 2, 3, 19, 20]);
  assert.deepEqual([1, 2, 3, 7, 20].map(benefitsOf), [
    { collections: 0, showcase: 0 },
    { collections: 1, showcase: 0 },
    { collections: 1, showcase: 1 },
    { collections: 3, showcase: 2 },
    { collections: 10, showcase: 5 },
  ]);
  assert.deepEqual([standingAt(200_000).next, standingAt(200_000).remaining], [null, 0]);
});

test('each thing counts once, whatever is deleted and done anew, and also from before there were levels', async () => {
  const { server, mira, jonas } = await openLevels();
  const layer = layLayer(server, url);
  const foreign = layContent(server, jonas, url);
  const own = layContent(server, mira, url, { title: 'Von Mira' });
  const rate = (values: object, review?: object) =>
    mira.ask('rating-set', { kind: 'website', target: layer, values, ...(review && { review }) });
  const comment = (content: string, body: string) =>
    mira.ask('comment', { content, body, parent: null, asModerator: false });
  const chat = openMessages(server);
  const say = (room: string) => chat.add(room, { sender: 's', name: 'Mira', person: `u:${mira.id}` }, 'Hallo');
  const friendship = (who: typeof mira, user: string, operation: string) => who.ask('friendship', { user, operation });
  const favourite = (value: boolean) => mira.ask('favorite-set', { kind: 'layer', url, title: '', value });
  const share = (kind: string, requestId: string) =>
    mira.ask('profile-share', { kind, target: foreign, body: '', audience: 'public', requestId: requestId.repeat(32) });
  const save = async (bio: string) => {
    const settings = ((await mira.ask('profile-get', { self: true })).profile as OpenProfile).settings;
    return await mira.ask('profile-save', { profile: { ...settings, fields: { ...settings?.fields, bio } } });
  };

  let before = await mira.points();
  assert.equal(before, 20, 'the account, and its first post');
  for (const [what, points, act] of [
    [
      'the same post anew',
      0,
      () => mira.ask('delete', { id: own }).then(() => layContent(server, mira, url, { title: 'Von Mira' })),
    ],
    ['another post', 10, () => layContent(server, mira, url)],
    ['a picture', 10, () => layMedia(server, mira, url, PICTURE)],
    ['the same picture', 0, () => layMedia(server, mira, url, PICTURE)],
    ['stars', 5, () => rate({ overall: 4, content: 3 })],
    ['a review', 20, () => rate({ overall: 4 }, { title: '', body: 'Gut' })],
    ['no stars and no review any more', 0, () => rate({})],
    ['another review', 0, () => rate({ overall: 2 }, { title: '', body: 'Schlecht' })],
    ['a comment', 5, () => comment(foreign, 'Hallo')],
    ['a second one', 0, () => comment(foreign, 'Nochmals hallo')],
    ['one on her own', 0, async () => comment(layContent(server, mira, url, { title: 'Von Mira' }), 'Ich')],
    ['a share', 5, () => share('content', 'a')],
    ['the same with its rating', 0, () => share('rating-content', 'b')],
    ['a chat', 5, () => say('r1')],
    ['more words there', 0, () => say('r1')],
    ['another chat', 5, () => say('r2')],
    ['the next day', 5, () => [server.pass(86_400_000), say('r1')]],
    ['a request', 0, () => friendship(mira, jonas.id, 'request')],
    ['a friend', 10, () => friendship(jonas, mira.id, 'accept')],
    [
      'the same friend anew',
      0,
      async () => {
        await friendship(mira, jonas.id, 'remove');
        await friendship(jonas, mira.id, 'request');
        await friendship(mira, jonas.id, 'accept');
      },
    ],
    ['a favourite', 2, () => favourite(true)],
    ['the same again', 0, () => favourite(false).then(() => favourite(true))],
    ['an empty profile', 0, () => save(' ')],
    ['a profile', 20, () => save('Malt')],
    ['another text', 0, () => save('Malt viel')],
  ] as readonly (readonly [string, number, () => unknown])[]) {
    await act();
    const now = await mira.points();
    assert.equal(now - before, points, what);
    before = now;
  }
  assert.equal((await mira.state()).progress.today, 5 + 10 + 2 + 20);
  assert.equal(await jonas.points(), 30);

  const { database } = server;
  for (const type of ['trigger', 'view', 'table']) {
    const parts = database.prepare(
      `SELECT name FROM sqlite_schema WHERE type = ?1 AND name GLOB 'level_*'
        UNION ALL SELECT name FROM sqlite_temp_schema WHERE type = ?1`,
    );
    for (const { name } of parts.all(type)) database.exec(`DROP ${type} IF EXISTS ${name}`);
  }
  database.exec("DELETE FROM table_steps WHERE subject GLOB 'level*'");
  migrateAll(database);
  const levels = openLevelStore(server);
  const { progress, pending } = levels.stateOf(mira.id);
  // Nothing counted twice, though all that was deleted had been done anew.
  assert.deepEqual([progress.points, progress.today, pending], [before, 0, [1]]);
  server.accounts.remove(jonas.id);
  assert.doesNotMatch(JSON.stringify(database.prepare('SELECT * FROM level_points').all()), new RegExp(jonas.id));
  assert.equal(levels.stateOf(mira.id).progress.points, before);
});

test('a new level is confirmed once, and then others hear of it', async () => {
  const { server, raise, mira, jonas } = await openLevels();
  raise(mira.id, 4);
  assert.deepEqual((await mira.state()).pending, [1, 2, 3, 4]);
  assert.equal((await mira.ask('xp-seen', { level: 5 })).status, 403);
  await mira.ask('xp-save', { mail: true });
  for (const anonymous of [false, true]) await mira.ask('xp-seen', { level: 4, anonymous });
  assert.deepEqual([(await mira.state()).pending, server.letters.length], [[], 1]);
  const posts = await mira.posts();
  assert.equal(posts.length, 4);
  const cyan = { color: '#009da9', groupChanged: true, group: { name: 'Cyan' } };
  assert.deepEqual([posts[0]?.milestone, posts[1]?.milestone?.groupChanged], [cyan, false]);
  const news = async () => {
    server.pass(1000);
    const { recent } = await jonas.ask('dashboard', { pageIds: [] });
    return (recent as RecentItem[]).map(({ type, title, user }) => [type, title, user]);
  };
  assert.deepEqual(await news(), [['level', 'Mira', mira.id]]);
  // The post has no words of its own, and still can be given to friends alone.
  const [first] = posts;
  const edit = { id: first?.id, body: '', audience: 'friends', files: [] };
  assert.equal((await mira.ask('profile-post-save', edit)).status, 200);
  assert.deepEqual(await news(), []);
  await mira.ask('profile-post-delete', { id: first?.id });
  await mira.ask('xp-seen', { level: 4 });
  assert.equal((await mira.posts()).length, 3);

  for (const [level, publicMilestones, anonymous, isShown] of [
    [5, false, false, true],
    [6, true, true, true],
    // Jonas shows himself neither on websites nor in Second Layers.
    [7, true, false, false],
  ] as const) {
    await mira.ask('xp-save', { publicMilestones });
    await mira.ask('prefs', { prefs: { websiteVisible: isShown, layerVisible: isShown } });
    raise(mira.id, level);
    await mira.ask('xp-seen', { level, anonymous });
    assert.deepEqual([(await mira.state()).pending, (await mira.posts()).length], [[], 3]);
  }
  await mira.ask('prefs', { prefs: { websiteVisible: true } });
  raise(mira.id, 8);
  await mira.ask('xp-seen', { level: 8 });
  assert.deepEqual(
    [(await mira.posts()).length, await news()],
    [4, [['level', 'Mira', mira.id]]],
    'nothing is made up for',
  );
});

test('members choose only what their level brings', async () => {
  const { server, raise, mira, jonas } = await openLevels();
  const place = { label: ' Karten ', url: 'https://shop.example/karten', note: 'Schön', audience: 'public' };
  const list = (label: string) => ({ label, members: ['layer:x'] });
  assert.equal((await mira.ask('xp-save', { collections: [list('Eins')] })).status, 403);
  raise(mira.id, 4);
  await mira.ask('favorite-set', { kind: 'layer', url, title: 'Laden', value: true });
  const own = `layer:${layLayer(server, url)}`;
  const { settings: before } = await mira.state();
  for (const [status, changes] of [
    [403, { title: 5 }],
    [403, { collections: [list('Eins'), list('Zwei'), list('Drei')] }],
    [403, { showcase: [place, place] }],
    [400, { collections: [list(' ')] }],
    [400, { collections: [list('x'.repeat(61))] }],
    [400, { showcase: [{ ...place, url: 'javascript:alert(1)' }] }],
    [400, { showcase: [{ ...place, url: '' }] }],
    [200, { collections: [{ label: 'Eins', members: ['layer:x', own] }] }],
    [200, { showcase: [{ ...place, audience: 'friends' }] }],
    [409, { showcase: [place], since: versionOf(before) }],
    [200, { title: 4, mail: true, publicMilestones: true }],
  ] as const) {
    assert.equal((await mira.ask('xp-save', changes)).status, status, JSON.stringify(changes));
  }
  const { settings } = await mira.state();
  assert.deepEqual([settings.title, settings.collections], [null, [{ label: 'Eins', members: [own] }]]);

  const shown = async (ask = jonas.ask) => (await ask('profile-get', { user: mira.id })).profile as OpenProfile;
  assert.equal((await shown()).rewards, undefined);
  await mira.ask('xp-save', { title: 2, showcase: [place] });
  const { label, ...rest } = place;
  const { audience, ...told } = { label: label.trim(), ...rest };
  assert.deepEqual((await shown()).rewards, { title: LEVEL_NAMES[2], showcase: [told] });
  const guide = (await shown((action, fields) => server.ask(action, fields))).progress.guide;
  assert.deepEqual([guide?.progress.level, (await shown()).progress.guide], [0, undefined]);
  const [face] = (await server.ask('avatars', { targets: [{ user: mira.id }] })).items as AvatarRecord[];
  assert.deepEqual(face?.progress, { level: 4, name: 'Ideenbringer', color: '#009da9' });
});

test('a finished tour counts once, however often its steps are sent', async () => {
  const { mira } = await openLevels();
  const steps = Object.entries(LEARNING_PROGRAMS).flatMap(([program, all]) => all.map((step) => ({ program, step })));
  assert.equal(steps.length, 24);
  const points = [];
  for (const step of [...steps, ...steps]) {
    assert.equal((await mira.ask('learning-complete', step)).saved, true);
    points.push(await mira.points());
  }
  assert.deepEqual([points[2], points[3], points[22], points[23], points[47]], [10, 40, 40, 90, 90]);
  assert.deepEqual((await mira.ask('learning-status')).learning, LEARNING_PROGRAMS);
  assert.equal((await mira.ask('learning-complete', { program: 'workspace', step: 'left:5' })).status, 400);
});
