import assert from 'node:assert/strict';
import { Readable } from 'node:stream';
import { test } from 'node:test';
import { chatsFor } from '../../app/shared/addresses/urls.ts';
import type { ChatActions } from '../../app/shared/chat/chat-exchange.ts';
import { GLOBAL_ROOM } from '../../app/shared/chat/global-room.ts';
import type { LevelAccessSettings } from '../../app/shared/console/features-actions.ts';
import { CRITERIA, type RatedKind } from '../../app/shared/layers/ratings.ts';
import { FEATURE_IDS, type FeatureId, mayUse, PROPOSAL } from '../../app/shared/levels/features.ts';
import type { XpState } from '../../app/shared/levels/level-state.ts';
import { LEVEL_GROUPS, pointsFor } from '../../app/shared/levels/levels.ts';
import type { ServerActions } from '../../app/shared/server-actions.ts';
import { layAccount } from '../../tests/accounts.ts';
import { askAt, openAlone } from '../../tests/endpoint.ts';
import { GIF, layContent, layLayer } from '../../tests/layers.ts';
import { openChat } from '../chat/actions.ts';
import type { Refused } from '../endpoint.ts';
import { openLayers } from '../server-actions.ts';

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

test('what a level may not do is refused wherever it is written, and one’s own can always be changed', async (t) => {
  const server = openAlone<keyof ServerActions>(openLayers, ['Mira=owner']);
  t.after(server.connections.close);
  const signIn = async (name: string) => {
    const { id } = await layAccount(server, name);
    const { token } = server.accounts.signIn(id);
    return {
      id,
      token,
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
  const files = openLayers(server);
  const upload =
    (file: string, fields: Readonly<Record<string, string>> = { layer, title: 'Neu' }) =>
    async () => {
      const form = new FormData();
      for (const [name, value] of Object.entries(fields)) form.set(name, value);
      form.set('file', new Blob([new Uint8Array(Buffer.from(file, 'latin1'))]), 'notiz.txt');
      const sent = new Response(form);
      const body = Buffer.from(await sent.arrayBuffer());
      const headers = {
        authorization: `Bearer ${jonas.token}`,
        'content-type': sent.headers.get('content-type') ?? '',
        'content-length': String(body.length),
      };
      const asked = { method: 'POST', host: '', url: new URL('https://a.example/layers.php'), headers };
      const answer = async () => await files.answer({ ...asked, body: Readable.from([body]) });
      return await answer().then(
        () => ({ status: 200 }),
        (error: Refused) => ({ status: error.status }),
      );
    };
  const chat = askAt<keyof ChatActions>(openChat(server));
  const room = chatsFor(url)?.page.id ?? '';
  const { session } = await chat('hello', {}, jonas.token);
  const tell = (message: object) => chat('dispatch', { session, since: 0, message }, jonas.token);
  await tell({ type: 'sync', rooms: [GLOBAL_ROOM, room], contexts: { [room]: { url } } });
  const call = (where: string) => () => tell({ type: 'chat', room: where, text: 'Hallo' });
  const post = { layer, title: 'Neu', body: 'Text', rating: 5, attachments: [], draftFiles: [], type: 'post' };
  const ways: readonly (readonly [FeatureId, () => Promise<{ status: number }>])[] = [
    ['page-chats', call(room)],
    ['community-chat', call(GLOBAL_ROOM)],
    ['photos', upload(GIF.toString('latin1'))],
    ['videos', upload('\0\0\0\x18ftypisom\0\0\0\0isom')],
    ['files', upload('Nur Text', { conversation: String(talk) })],
    ['private-chats', say(talk)],
    ['groups', say(group)],
    ['groups', () => jonas.ask('conversation-create', { type: 'group', name: 'Neu' })],
    ['posts', () => jonas.ask('publish', { ...post, requestId: request(), draftId: request() })],
    ['comments', () => jonas.ask('comment', { content: foreign, parent: null, body: 'Hm', asModerator: false })],
    // Only a moderator can speak as one.
    ['comments', () => jonas.ask('comment', { content: foreign, parent: null, body: 'So', asModerator: true })],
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
  assert.deepEqual(new Set(ways.map(([feature]) => feature)), new Set(FEATURE_IDS));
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
  // With everything locked, people still change what is their own.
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
  assert.equal((await call(room)()).status, 200);

  assert.equal((await mira.ask('admin-level-save', { enabled: true, version: 1, matrix: PROPOSAL })).status, 409);
});
