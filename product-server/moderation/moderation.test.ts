import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Discussion } from '../../app/shared/layers/layer-contents.ts';
import type { ProfileComment } from '../../app/shared/people/profile.ts';
import type { ServerActions } from '../../app/shared/server-actions.ts';
import { layAccount } from '../../tests/accounts.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { layContent } from '../../tests/layers.ts';
import { openLayers } from '../server-actions.ts';

const url = 'https://shop.example/';

test('a report is there once, however often and whichever way it is sent', async () => {
  const server = openAlone<keyof ServerActions>(openLayers);
  const [mira, jonas] = [await layAccount(server, 'Mira'), await layAccount(server, 'Jonas')];
  const { token } = server.accounts.signIn(mira.id);
  let requests = 0;
  const newRequestId = () => String(++requests).padStart(32, '0');
  const report = async (action: keyof ServerActions, fields: object) => {
    const all = {
      anonymous: false,
      category: 'spam',
      details: 'Das ist nur Werbung.',
      requestId: newRequestId(),
      ...fields,
    };
    const { status, duplicate } = await server.ask(action, all, token);
    return duplicate ? 'duplicate' : status;
  };
  const user = { kind: 'user', target: jonas.id };
  const requestId = newRequestId();
  assert.equal(await report('content-report', { ...user, requestId }), 200);
  assert.equal(await report('content-report', { ...user, requestId, details: 'Werbung, und zwar überall.' }), 200);
  assert.equal(await report('profile-report', { user: jonas.id }), 'duplicate');
  const [kept] = server.database.prepare('SELECT details FROM reports').all();
  assert.equal(kept?.details, 'Werbung, und zwar überall.');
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

test('the reports of many new accounts keep only so much of what they are about', async () => {
  const server = openAlone<keyof ServerActions>(openLayers);
  const jonas = await layAccount(server, 'Jonas');
  const posts = Array.from({ length: 20 }, () => layContent(server, jonas, url, { body: 'x'.repeat(20_000) }));
  const statuses: number[] = [];
  for (let account = 0; account < 11; account++) {
    const { token } = server.accounts.signIn((await layAccount(server, `Neu${account}`)).id);
    for (const [post, target] of posts.entries()) {
      const about = { kind: 'content', target, category: 'spam', details: 'Das ist nur Werbung.' };
      const report = { ...about, requestId: String(post).padStart(32, '0'), anonymous: false };
      statuses.push((await server.ask('content-report', report, token)).status);
    }
  }
  assert.deepEqual(statuses, [...Array(200).fill(200), ...Array(20).fill(429)]);
});

test('only who has the role speaks as a moderator, and only as long', async () => {
  const server = openAlone<keyof ServerActions>(openLayers, ['Mira=moderator']);
  const [mira, jonas] = [await layAccount(server, 'Mira'), await layAccount(server, 'Jonas')];
  const content = layContent(server, mira, url);
  const post = server.people.posts.add({ author: mira.id, audience: 'public', body: 'Hallo' });
  const tokens = [mira, jonas].map(({ id }) => server.accounts.signIn(id).token);
  const ids: unknown[][] = [];
  for (const token of tokens) {
    const said = { anonymous: false, asModerator: true, content, parent: null, post, body: 'Bitte freundlich' };
    const both = [await server.ask('comment', said, token), await server.ask('profile-comment', said, token)];
    ids.push(both.map(({ id }) => id));
  }
  const change = async (body: string) => {
    for (const [at, token] of tokens.entries()) {
      const [said, answered] = ids[at] ?? [];
      const words = { anonymous: false, asModerator: false, body };
      assert.equal((await server.ask('comment-edit', { ...words, id: said }, token)).status, 200);
      assert.equal((await server.ask('profile-comment-edit', { ...words, id: answered }, token)).status, 200);
    }
    const { comments } = (await server.ask('get', { id: content })).content as Discussion;
    const { items } = await server.ask('profile-comments', { post, offset: 0 });
    return [...comments, ...(items as ProfileComment[])].map(({ moderatorRole }) => moderatorRole);
  };
  assert.deepEqual(await change('Bitte!'), [true, false, true, false]);
  server.operators.roles.give(mira.id, 'user');
  assert.deepEqual(await change('Jetzt kauft alle bei mir'), [false, false, false, false]);
});

test('the overview counts each run of an app once, for a minute', async (t) => {
  const server = openAlone<keyof ServerActions>(openLayers, ['Mira=moderator']);
  t.after(server.connections.close);
  const [mira, jonas] = [await layAccount(server, 'Mira'), await layAccount(server, 'Jonas')];
  const ask = ({ id }: { id: string }, action: keyof ServerActions) =>
    server.ask(action, {}, server.accounts.signIn(id).token);
  for (const app of ['a', 'a', 'b']) server.connections.open(undefined, app, '1.2.3');
  server.connections.open(undefined);
  const versions = [
    { label: '1.2.3', count: 2 },
    { label: 'Ohne Versionsangabe', count: 1 },
  ];
  const { apps } = await ask(mira, 'moderation-overview');
  assert.deepEqual(apps, { total: 3, versions });
  server.pass(60_001);
  assert.equal((await ask(mira, 'moderation-apps')).total, 0);
  for (const action of ['moderation-overview', 'moderation-apps', 'moderation-list'] as const) {
    assert.notEqual((await ask(jonas, action)).status, 200, action);
  }
});
