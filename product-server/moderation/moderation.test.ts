import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { LayerActions } from '../../app/shared/layers/layer-actions.ts';
import type { Discussion } from '../../app/shared/layers/layer-contents.ts';
import { layAccount } from '../../tests/accounts.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { layContent, layMedia } from '../../tests/layers.ts';
import { openLayers } from '../layers/actions.ts';
import { createRoles } from './roles.ts';

const url = 'https://shop.example/';

test('a report is there once, however often and whichever way it is sent', async () => {
  const server = openAlone<keyof LayerActions>(openLayers);
  const [mira, jonas] = [await layAccount(server, 'Mira'), await layAccount(server, 'Jonas')];
  const { token } = server.accounts.signIn(mira.id);
  let requests = 0;
  const next = () => String(++requests).padStart(32, '0');
  const report = async (action: keyof LayerActions, fields: object) => {
    const all = { anonymous: false, category: 'spam', details: 'Das ist nur Werbung.', requestId: next(), ...fields };
    const { status, duplicate } = await server.ask(action, all, token);
    return duplicate ? 'duplicate' : status;
  };
  const user = { kind: 'user', target: jonas.id };
  const requestId = next();
  assert.equal(await report('content-report', { ...user, requestId }), 200);
  assert.equal(await report('content-report', { ...user, requestId }), 200);
  assert.equal(await report('profile-report', { user: jonas.id }), 'duplicate');
  const own = { kind: 'content', target: layContent(server, mira, url) };
  for (const [fields, status] of [
    [own, 403],
    [{ ...user, category: 'boring' }, 400],
    [{ ...user, details: '   zu kurz   ' }, 400],
    [{ ...user, anonymous: true }, 403],
    [{ kind: 'content', target: 'a'.repeat(32) }, 404],
  ] as const) {
    assert.equal(await report('content-report', fields), status, JSON.stringify(fields));
  }
  const posts = Array.from({ length: 20 }, () => ({ kind: 'content', target: layContent(server, jonas, url) }));
  const last = posts.pop() ?? {};
  for (const post of posts) assert.equal(await report('content-report', post), 200);
  assert.equal(await report('content-report', last), 429);
  server.pass(3_600_001);
  assert.equal(await report('content-report', last), 200);
});

test('roles are given by name, and by their right names only', () => {
  const roleOf = createRoles(['Mira=moderator', 'Jonas=owner']);
  assert.deepEqual(
    ['mira', 'Jonas', 'Lea'].map((username) => roleOf({ username })),
    ['moderator', 'owner', 'user'],
  );
  assert.throws(() => createRoles(['Mira=king']));
});

test('only who has the role speaks as a moderator', async () => {
  const server = openAlone<keyof LayerActions>(openLayers, ['Mira=moderator']);
  const [mira, jonas] = [await layAccount(server, 'Mira'), await layAccount(server, 'Jonas')];
  const content = layContent(server, mira, url);
  for (const { id, username } of [mira, jonas]) {
    const { token } = server.accounts.signIn(id);
    const said = { anonymous: false, asModerator: true, content, parent: null, body: username };
    assert.equal((await server.ask('comment', said, token)).status, 200);
  }
  const { comments } = (await server.ask('get', { id: content })).content as Discussion;
  assert.deepEqual(
    comments.map(({ moderatorRole }) => moderatorRole),
    [true, false],
  );
});

test('each role takes away what is its business, and a copy of it stays', async () => {
  const server = openAlone<keyof LayerActions>(openLayers, ['Mod=moderator', 'Adm=admin', 'Own=owner']);
  const people = new Map<string, string | undefined>([['guest', undefined]]);
  const author = await layAccount(server, 'Author');
  for (const name of ['Member', 'Mod', 'Adm', 'Own']) {
    people.set(name, server.accounts.signIn((await layAccount(server, name)).id).token);
  }
  const { token } = server.accounts.signIn(author.id);
  const make = async (action: keyof LayerActions, fields: object) =>
    String((await server.ask(action, { anonymous: false, asModerator: false, ...fields }, token)).id);
  let count = 0;
  const post = (audience = 'public') => make('profile-post-save', { body: `${count++}`, audience, files: [] });
  const things: Record<string, () => Promise<readonly [kind: string, id: string]>> = {
    post: async () => ['content', layContent(server, author, url)],
    picture: async () => ['content', (await layMedia(server, author, url, Buffer.from('GIF89a'))).content],
    comment: async () => {
      const content = layContent(server, author, url);
      return ['comment', await make('comment', { content, parent: null, body: 'Hallo' })];
    },
    rating: async () => {
      const target = layContent(server, { id: (await layAccount(server, `Rated${count++}`)).id }, url);
      await make('rating-set', { kind: 'content', target, values: { clear: 2 } });
      const { items } = await server.ask(
        'moderation-list',
        { kind: 'rating', offset: 0, targetKind: 'content', target },
        people.get('Own'),
      );
      return ['rating', String((items as { id: string }[])[0]?.id)];
    },
    'profile post': async () => ['profile-post', await post()],
    'profile comment': async () => [
      'profile-comment',
      await make('profile-comment', { post: await post(), body: 'Ja' }),
    ],
    'private post': async () => ['profile-post', await post('friends')],
  };
  const copied = server.database.prepare('SELECT count(*) AS count FROM protected_copies WHERE target = ? OR kind = ?');
  const seen: Record<string, string> = {};
  for (const [name, lay] of Object.entries(things)) {
    const statuses: number[] = [];
    for (const as of people.values()) {
      const [kind, id] = await lay();
      const { status } = await server.ask('moderation-delete', { kind, id }, as);
      statuses.push(status);
      const copies = Number(copied.get(id, kind === 'rating' ? 'rating' : '')?.count);
      if (status === 200) assert.ok(copies > 0, name);
      else if (kind !== 'rating') assert.equal(copies, 0, name);
      if (status === 200) assert.equal((await server.ask('moderation-delete', { kind, id }, as)).status, 404, name);
    }
    seen[name] = statuses.join(' ');
  }
  assert.deepEqual(seen, {
    post: '401 403 200 200 200',
    picture: '401 403 403 200 200',
    comment: '401 403 200 200 200',
    rating: '401 403 403 200 200',
    'profile post': '401 403 200 200 200',
    'profile comment': '401 403 200 200 200',
    'private post': '401 403 404 404 404',
  });
  const own = layContent(server, author, url);
  await make('delete', { id: own });
  assert.equal(copied.get(own, '')?.count, 1);
  server.accounts.remove(author.id);
  const left = server.database.prepare('SELECT count(*) AS count FROM protected_copies WHERE record IS NOT NULL').get();
  assert.equal(left?.count, 0);
});

test('the overview counts each run of an app once, for a minute', async (t) => {
  const server = openAlone<keyof LayerActions>(openLayers, ['Mira=moderator']);
  t.after(server.connections.close);
  const [mira, jonas] = [await layAccount(server, 'Mira'), await layAccount(server, 'Jonas')];
  const ask = ({ id }: { id: string }, action: keyof LayerActions) =>
    server.ask(action, {}, server.accounts.signIn(id).token);
  for (const app of ['a', 'a', 'b']) server.connections.open(undefined, app, '1.2.3');
  server.connections.open(undefined);
  const versions = [
    { label: '1.2.3', count: 2 },
    { label: 'Ohne Versionsangabe', count: 1 },
  ];
  const { apps, services } = await ask(mira, 'moderation-overview');
  assert.deepEqual(apps, { total: 3, versions });
  assert.partialDeepStrictEqual(services, { database: { reachable: true }, files: { reachable: true } });
  server.pass(60_001);
  assert.equal((await ask(mira, 'moderation-apps')).total, 0);
  for (const action of ['moderation-overview', 'moderation-apps', 'moderation-list'] as const) {
    assert.notEqual((await ask(jonas, action)).status, 200, action);
  }
});
