import assert from 'node:assert/strict';
import { test } from 'node:test';
import { GLOBAL_ROOM } from '../../app/shared/chat/global-room.ts';
import type { ServerActions } from '../../app/shared/server-actions.ts';
import { layAccount } from '../../tests/accounts.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { layContent, layLayer, layMedia } from '../../tests/layers.ts';
import { openMessages } from '../chat/messages.ts';
import { openLayers } from '../server-actions.ts';

const url = 'https://shop.example/';

test('a link leads guests to everything public, and to nothing else', async () => {
  const server = openAlone<keyof ServerActions>(openLayers);
  const mira = await layAccount(server, 'Mira');
  const { token } = server.accounts.signIn(mira.id);
  const make = async (action: keyof ServerActions, fields: object) =>
    String((await server.ask(action, { anonymous: false, asModerator: false, ...fields }, token)).id);
  const layer = layLayer(server, url);
  const item = layContent(server, mira, url);
  const comments: string[] = [];
  for (let count = 0; count < 51; count++) {
    comments.push(await make('comment', { content: item, parent: null, body: `${count}` }));
  }
  const medium = await layMedia(server, mira, url, Buffer.from('GIF89a'));
  const post = await make('profile-post-save', { body: 'Hallo', audience: 'public', files: [] });
  const said = await make('profile-comment', { post, body: 'Ja' });
  const hidden = await make('profile-post-save', { body: 'Leise', audience: 'friends', files: [] });
  const messages = openMessages(server);
  const author = { sender: 's', name: 'Paula', person: 'g:s' };
  const place = { scope: 'site', url } as NonNullable<Parameters<typeof messages.add>[3]>;
  const chat = (room: string, at?: typeof place) => JSON.parse(messages.add(room, author, 'Hallo', at)).id as string;
  const [everywhere, there, nowhere] = [chat(GLOBAL_ROOM), chat('room', place), chat('room')];

  const page = { type: 'layer', id: layer, url, title: 'shop.example' };
  const profile = { type: 'profile', id: mira.id };
  for (const [kind, id, target, title] of [
    ['user', mira.id, profile, 'Mira'],
    ['layer', layer, { ...page, item: '' }, 'shop.example'],
    ['rating-website', layer, { ...page, item: '', rating: { kind: 'website', target: layer } }, 'shop.example'],
    ['content', item, { ...page, item }, 'Ein Beitrag'],
    ['comment', comments[50], { ...page, item, comment: comments[50], commentsOffset: 50 }, 'Ein Beitrag'],
    ['media', medium.file, { ...page, item: medium.content, media: medium.file }, 'Mira'],
    ['profile-post', post, { ...profile, item: post }, 'Hallo'],
    ['profile-comment', said, { ...profile, item: post, comment: said, commentsOffset: 0 }, 'Ja'],
    ['chat', everywhere, { type: 'public-chat', scope: 'global', url: '', id: everywhere }, 'Hallo'],
    ['chat', there, { type: 'public-chat', scope: 'site', url, id: there }, 'Hallo'],
    ['chat', nowhere, undefined, undefined],
    ['profile-post', hidden, undefined, undefined],
    ['rating-profile-post', hidden, undefined, undefined],
  ] as const) {
    const resolved = await server.ask('public-share-resolve', { kind, id });
    const { preview } = await server.ask('public-share-link', { kind, id });
    assert.deepEqual([resolved.target, preview], [target, title && { title }], `${kind} ${id}`);
    if (!target) assert.equal(resolved.status, 404);
  }

  // Comments by somebody whom the reader has blocked don't count: so the link leads to the page that holds this one.
  const jonas = await layAccount(server, 'Jonas');
  const as = server.accounts.signIn(jonas.id).token;
  const own = await server.ask(
    'comment',
    { content: item, parent: null, body: 'Und ich', asModerator: false, anonymous: false },
    as,
  );
  await server.ask('block', { username: 'Mira', value: true }, as);
  const { target } = await server.ask('public-share-resolve', { kind: 'comment', id: own.id }, as);
  assert.equal((target as { commentsOffset: number }).commentsOffset, 0);
});
