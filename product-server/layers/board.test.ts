import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Discussion, LayerContent, LayerLayout } from '../../app/shared/layers/layer-contents.ts';
import { layerFor } from '../../app/shared/layers/second-layer.ts';
import { markOf } from '../../app/shared/levels/levels.ts';
import type { ServerActions } from '../../app/shared/server-actions.ts';
import { layAccount } from '../../tests/accounts.ts';
import { type Answer, openAlone } from '../../tests/endpoint.ts';
import { layContent, layLayer, layMedia, layPresence } from '../../tests/layers.ts';
import { openLayers } from '../server-actions.ts';

const url = 'https://shop.example/schuhe';
const layer = layerFor(url)?.id ?? '';

type Ask = (action: keyof ServerActions, fields: object) => Promise<Answer>;

async function openBoard() {
  const server = openAlone<keyof ServerActions>(openLayers);
  const [mira, jonas] = [await layAccount(server, 'Mira'), await layAccount(server, 'Jonas')];
  const as = ({ id }: { id: string }) => {
    const { token } = server.accounts.signIn(id);
    return async (action: keyof ServerActions, fields: object = {}) =>
      await server.ask(action, { anonymous: false, ...fields }, token);
  };
  const read = async (id: string, fields: object = {}, ask: Ask = server.ask) =>
    (await ask('get', { id, ...fields })).content as Discussion;
  return { ...server, mira, jonas, asMira: as(mira), asJonas: as(jonas), read };
}

test('a board comes in pages, the newest or the liveliest first', async () => {
  const server = await openBoard();
  const ids = Array.from({ length: 65 }, (_, index) => {
    server.pass(1000);
    return layContent(server, server.mira, url, { title: String(index) });
  });
  layContent(server, server.mira, url, { type: 'review', rating: 4 });
  const shown = await layMedia(server, server.jonas, url, Buffer.from('GIF89a'));
  const post = layContent(server, server.mira, 'https://shop.example/', { attachments: [shown.content] });
  const [attached] = (await server.read(post)).attachments;
  assert.deepEqual([attached?.id, attached?.files[0]?.id], [shown.content, shown.file]);
  const list = async (fields: object) => {
    const { items, more } = await server.ask('list', { layer, type: 'post', ...fields });
    return [(items as LayerContent[]).map(({ id }) => id), more];
  };
  const newest = ids.toReversed();
  assert.deepEqual(await list({ offset: 0 }), [newest.slice(0, 30), true]);
  assert.deepEqual(await list({ offset: 60 }), [newest.slice(60), false]);
  server.pass(1000);
  const [oldest = ''] = ids;
  await server.asJonas('comment', { content: oldest, parent: null, body: 'Noch da?', asModerator: false });
  assert.deepEqual(await list({ offset: 0, sort: 'activity' }), [[oldest, ...newest.slice(0, 29)], true]);
  assert.equal((await server.ask('list', { layer: '0'.repeat(64), type: 'post', offset: 0 })).status, 404);
});

test('people discuss, and what one of them takes back keeps its place', async () => {
  const { ask, asMira, asJonas, read, ...server } = await openBoard();
  const content = layContent(server, server.mira, url);
  const write = (body: string, parent: unknown = null) => ({ content, parent, body, asModerator: true });
  const revision = async () => (await asMira('layer-revision', { layer })).revision;
  const first = await asJonas('comment', write(' Passen die? '));
  const answer = await asMira('comment', write('Ja, @Jonas', first.id));
  const before = await revision();
  // The answer was lost, and Jonas presses again.
  assert.deepEqual(await asJonas('comment', write(' Passen die? ')), first);
  assert.equal(await revision(), before);

  assert.equal((await asMira('comment-edit', { id: first.id, body: 'x', asModerator: false })).status, 403);
  assert.equal((await asMira('comment-delete', { id: first.id })).status, 403);
  server.pass(1000);
  assert.equal((await asMira('comment-edit', { id: answer.id, body: 'Nein', asModerator: false })).status, 200);
  const seen = await read(content, {}, asJonas);
  assert.deepEqual(
    seen.comments.map(({ username, body, parent, edited, mine, moderatorRole }) => ({
      username,
      body,
      parent,
      edited: edited > 0,
      mine,
      moderatorRole,
    })),
    [
      { username: 'Jonas', body: ' Passen die? ', parent: null, edited: false, mine: true, moderatorRole: false },
      { username: 'Mira', body: 'Nein', parent: first.id, edited: true, mine: false, moderatorRole: false },
    ],
  );
  assert.equal(seen.commentsCount, 2);

  for (const press of ['first', 'second']) {
    assert.equal((await asMira('comment-delete', { id: answer.id })).status, 200, `${press} press`);
  }
  assert.notEqual(await revision(), before);
  assert.equal((await asJonas('comment', write('Wie?', answer.id))).status, 404);
  server.accounts.remove(server.jonas.id);
  const { comments, commentsCount } = await read(content);
  assert.deepEqual([comments.length, commentsCount], [2, 0]);
  for (const comment of comments) {
    assert.deepEqual(
      [comment.deleted, comment.body, comment.username, comment.author],
      [true, '', undefined, undefined],
    );
  }
  for (const body of ['', ' \n', 'x'.repeat(5001)]) assert.equal((await asMira('comment', write(body))).status, 400);
  server.accounts.remove(server.mira.id);
  assert.equal((await ask('get', { id: content })).status, 404);
});

test('a long discussion comes in pages, and tells who writes on which', async () => {
  const { asMira, read, ...server } = await openBoard();
  const content = layContent(server, server.mira, url);
  for (let index = 0; index < 50; index++) {
    server.layers.comments.add({ content, author: server.jonas.id, parent: null, body: String(index) });
  }
  const write = { content, parent: null, body: 'Fertig', asModerator: false };
  const { id, commentsOffset } = await asMira('comment', write);
  assert.equal(commentsOffset, 50);
  const first = await read(content);
  assert.deepEqual([first.comments.length, first.commentsMore, first.commentsOffset], [50, true, 0]);
  const last = await read(content, { commentsOffset });
  assert.deepEqual(
    [last.comments.map((comment) => comment.id), last.commentsMore, last.commentsOffset],
    [[id], false, 50],
  );
});

test('whoever comes for a comment gets its page, whoever was blocked and whatever was deleted before it', async () => {
  const { asMira, read, ...server } = await openBoard();
  const content = layContent(server, server.mira, url);
  const authors = [server.mira, server.jonas, await layAccount(server, 'Tomek'), await layAccount(server, 'Aylin')];
  const some = (most: number) => Math.floor(Math.random() * most);
  const comments = Array.from({ length: 230 }, () => {
    const { id: author = '' } = authors[some(authors.length)] ?? {};
    return server.layers.comments.add({ content, author, parent: null, body: 'Ja' }).id;
  });
  for (let step = 0; step < 40; step++) {
    server.layers.comments.moderate(comments[some(comments.length)] ?? '');
    const blocked = authors[1 + some(authors.length - 1)] ?? assert.fail();
    await asMira('block', { username: blocked.username, value: step % 3 > 0 });
    const all: string[] = [];
    for (let more = true; more; ) {
      const page = await read(content, { commentsOffset: all.length }, asMira);
      all.push(...page.comments.map(({ id }) => id));
      more = page.commentsMore;
    }
    const comment = comments[some(comments.length)] ?? '';
    const place = all.indexOf(comment);
    // One that the reader can't see leads nowhere.
    const start = place < 0 ? 50 : place - (place % 50);
    const page = await read(content, { comment, commentsOffset: 50 }, asMira);
    const ids = page.comments.map(({ id }) => id);
    assert.deepEqual([page.commentsOffset, ids], [start, all.slice(start, start + 50)], `step ${step}`);
  }
});

test('marks and layouts are each member’s own', async () => {
  const { ask, asMira, asJonas, read, ...server } = await openBoard();
  const content = layContent(server, server.mira, url);
  const { revision } = await ask('open', { layer });
  const mark = { content, kind: 'bookmark', value: true };
  const marked = { bookmark: true, follow: false, muted: false };
  assert.deepEqual((await asMira('edge', mark)).actions, marked);
  assert.deepEqual((await asMira('edge', mark)).actions, marked);
  assert.deepEqual((await read(content, {}, asMira)).actions, marked);
  assert.equal((await read(content, {}, asJonas)).actions.bookmark, false);

  const layout: LayerLayout = {
    order: ['chat', 'posts', 'reviews', 'images', 'videos', 'presence'],
    hidden: ['chat'],
    focus: '',
    sizes: { posts: { span: 12, height: 220 } },
  };
  assert.equal((await asMira('layout', { layer, layout })).status, 200);
  assert.deepEqual((await asMira('open', { layer })).layout, layout);
  assert.equal((await asJonas('open', { layer })).layout, null);
  for (const wrong of [
    { order: layout.order.slice(1) },
    { order: [...layout.order.slice(1), 'posts'] },
    { hidden: ['chat', 'chat'] },
    { focus: 'all' },
    { sizes: { posts: { span: 2, height: 220 } } },
    { sizes: { posts: { span: 6, height: 220.5 } } },
  ]) {
    assert.equal(
      (await asMira('layout', { layer, layout: { ...layout, ...wrong } })).status,
      400,
      JSON.stringify(wrong),
    );
  }
  await asMira('layout', { layer, layout: null });
  const opened = await asMira('open', { layer });
  assert.deepEqual([opened.layout, opened.revision], [null, revision]);
});

test('faces come with the presence that their people show', async () => {
  const { ask, mira, jonas, ...server } = await openBoard();
  layLayer(server, url);
  layPresence(server, mira, url, { websiteVisible: false });
  layPresence(server, jonas, url, { visible: false });
  const targets = [
    { user: mira.id, organization: null },
    { username: 'jONAS' },
    { username: 'Niemand' },
    { username: null },
  ];
  const { items } = await ask('avatars', { targets });
  const sorted = (items as { username: string }[]).toSorted((one, other) => one.username.localeCompare(other.username));
  assert.deepEqual(sorted, [
    { id: jonas.id, username: 'Jonas', displayName: 'Jonas', avatar: '', progress: markOf(0) },
    {
      id: mira.id,
      username: 'Mira',
      displayName: 'Mira',
      avatar: '',
      progress: markOf(0),
      presence: { online: true, website: false, layer: true, chat: false },
    },
  ]);
  for (const count of [0, 101]) {
    assert.equal((await ask('avatars', { targets: Array(count).fill({ user: mira.id }) })).status, 400);
  }
});
