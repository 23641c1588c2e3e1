import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { LevelAccessSettings } from '../../app/shared/console/features-actions.ts';
import { CRITERIA, type RatedKind } from '../../app/shared/layers/ratings.ts';
import { FEATURE_IDS, type FeatureId, mayUse, PROPOSAL } from '../../app/shared/levels/features.ts';
import type { XpState } from '../../app/shared/levels/level-state.ts';
import { LEVEL_GROUPS, pointsFor } from '../../app/shared/levels/levels.ts';
import type { ServerActions } from '../../app/shared/server-actions.ts';
import { layAccount } from '../../tests/accounts.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { layContent, layLayer } from '../../tests/layers.ts';
import { openLayers } from '../layers/actions.ts';

const url = 'https://shop.example/';
const request = () => crypto.randomUUID().replaceAll('-', '');

test('the proposal gives files from the second group on, and ratings from the third', () => {
  const open = (feature: FeatureId) => LEVEL_GROUPS.filter(({ id }) => PROPOSAL[id]?.[feature]).length;
  assert.deepEqual([open('posts'), open('photos'), open('rate-people')], [6, 5, 4]);
  const access = { enabled: true, matrix: PROPOSAL };
  assert.deepEqual(
    [3, 4].map((level) => mayUse(access, level, 'photos')),
    [false, true],
  );
  assert.equal(mayUse({ ...access, enabled: false }, 0, 'photos'), true);
});

test('what a level may not do is refused wherever it is written, and one’s own can always be changed', async () => {
  const server = openAlone<keyof ServerActions>(openLayers, ['Mira=owner']);
  const signIn = async (name: string) => {
    const { id } = await layAccount(server, name);
    const { token } = server.accounts.signIn(id);
    return {
      id,
      ask: (action: keyof ServerActions, fields: object = {}) =>
        server.ask(action, { anonymous: false, ...fields }, token),
    };
  };
  const [mira, jonas] = [await signIn('Mira'), await signIn('Jonas')];
  const layer = layLayer(server, url);
  const foreign = layContent(server, mira, url);
  const own = layContent(server, jonas, url, { title: 'Von Jonas' });
  const { id: group } = await jonas.ask('conversation-create', { type: 'group', name: 'Alle' });
  const { id: talk } = await jonas.ask('conversation-create', { type: 'dm', username: 'Mira' });
  const say = (conversation: unknown) => () => jonas.ask('message-send', { conversation, body: 'Hallo', files: [] });
  const rate = (kind: RatedKind, target: string) => () =>
    jonas.ask('rating-set', { kind, target, values: { [Object.keys(CRITERIA[kind])[0] ?? '']: 4 } });
  const post = { layer, title: 'Neu', body: 'Text', rating: 5, attachments: [], draftFiles: [], type: 'post' };
  const ways: readonly (readonly [FeatureId, () => Promise<{ status: number }>])[] = [
    ['private-chats', say(talk)],
    ['groups', say(group)],
    ['groups', () => jonas.ask('conversation-create', { type: 'group', name: 'Neu' })],
    ['posts', () => jonas.ask('publish', { ...post, requestId: request(), draftId: request() })],
    ['comments', () => jonas.ask('comment', { content: foreign, parent: null, body: 'Hm', asModerator: false })],
    [
      'shares',
      () =>
        jonas.ask('profile-share', {
          kind: 'content',
          target: foreign,
          body: '',
          audience: 'public',
          requestId: request(),
        }),
    ],
    ['timeline', () => jonas.ask('profile-post-save', { body: request(), audience: 'public', files: [] })],
    ['friends', () => jonas.ask('friendship', { user: mira.id, operation: 'request' })],
    ['favourites', () => jonas.ask('favorite-set', { kind: 'layer', url, title: '', value: true })],
    ['rate-pages', rate('website', layer)],
    ['rate-posts', rate('content', foreign)],
    ['rate-people', rate('user', mira.id)],
  ];
  const settings = async () => (await mira.ask('admin-level-access')) as unknown as LevelAccessSettings;
  const set = async (enabled: boolean, locked: readonly FeatureId[]) => {
    const { version } = await settings();
    const column = Object.fromEntries(FEATURE_IDS.map((id) => [id, !locked.includes(id)]));
    const matrix = { ...PROPOSAL, green: column };
    assert.equal((await mira.ask('admin-level-save', { enabled, version, matrix })).status, 200);
  };
  const locked = async () => {
    const { progress } = (await jonas.ask('xp-state')) as unknown as XpState;
    return progress.roadmap.features.filter(({ enabled }) => !enabled).length;
  };

  const usually = await locked();
  for (const [feature, act] of ways) {
    await set(true, [feature]);
    assert.deepEqual([feature, (await act()).status, await locked()], [feature, 403, usually + 1]);
    server.database.prepare('UPDATE level_members SET points = ? WHERE account = ?').run(pointsFor(8), jonas.id);
    assert.equal((await act()).status, 200, `${feature} at a higher level`);
    server.database.prepare('UPDATE level_members SET points = 0 WHERE account = ?').run(jonas.id);
  }
  // All is locked: what is there is still one's own.
  await set(true, FEATURE_IDS);
  const always = [
    () => jonas.ask('edit', { ...post, id: own, requestId: request(), draftId: request() }),
    () => jonas.ask('delete', { id: own }),
    rate('website', layer),
    () => jonas.ask('rating-set', { kind: 'content', target: foreign, values: {} }),
    () => jonas.ask('favorite-set', { kind: 'layer', url, title: '', value: false }),
    () => jonas.ask('friendship', { user: mira.id, operation: 'cancel' }),
    () => jonas.ask('block', { username: 'Mira', value: true }),
    () => jonas.ask('conversation-manage', { conversation: group, operation: 'leave' }),
  ];
  for (const [at, act] of always.entries()) assert.equal((await act()).status, 200, `the ${at + 1}.`);
  await set(false, FEATURE_IDS);
  assert.equal((await ways[3]?.[1]())?.status, 200);
  assert.equal((await mira.ask('admin-level-save', { enabled: true, version: 1, matrix: PROPOSAL })).status, 409);
});
