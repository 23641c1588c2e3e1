import assert from 'node:assert/strict';
import { test } from 'node:test';
import { versionOf } from '../app/shared/changed-elsewhere.ts';
import type { ServerActions } from '../app/shared/server-actions.ts';
import { layAccount } from '../tests/accounts.ts';
import { type Answer, openAlone } from '../tests/endpoint.ts';
import { layContent } from '../tests/layers.ts';
import { openIdempotencyKeys } from './idempotency.ts';
import { openLayers } from './server-actions.ts';

type Items = readonly Readonly<Record<string, unknown>>[];
const id = (digit: string) => digit.repeat(32);

test('pressed again after a lost answer, and however late, it is there once, with the newest words', async () => {
  const server = openAlone<keyof ServerActions>(openLayers);
  const mira = await layAccount(server, 'Mira');
  const { token } = server.accounts.signIn(mira.id);
  const ask = (action: keyof ServerActions, fields: object) =>
    server.ask(action, { anonymous: false, ...fields }, token);
  const content = layContent(server, mira, 'https://shop.example/schuhe');
  const post = String((await ask('profile-post-save', { body: 'Da', audience: 'public', files: [] })).id);
  const talk = String((await ask('conversation-create', { type: 'group', name: 'Boote' })).id);

  const texts = (items: unknown, field = 'body') => (items as Items).map((item) => item[field]);
  for (const [number, [what, write, read, kept, change]] of (
    [
      [
        'a comment',
        (body: string) => ['comment', { content, parent: null, body, asModerator: false }],
        async () => texts(((await ask('get', { id: content })).content as { comments: Items }).comments),
        'neu',
        {
          since: versionOf('neu'),
          of: (id: string, body: string) => ['comment-edit', { id, body, asModerator: false }],
        },
      ],
      [
        'a comment on a profile',
        (body: string) => ['profile-comment', { post, body, asModerator: false }],
        async () => texts((await ask('profile-comments', { post, offset: 0 })).items),
        'neu',
        { since: versionOf('neu'), of: (id: string, body: string) => ['profile-comment-edit', { id, body }] },
      ],
      [
        'a post on a profile',
        (body: string) => ['profile-post-save', { body, audience: 'friends', files: [] }],
        async () => texts((await ask('profile-posts', { user: mira.id, offset: 0 })).items),
        'neu',
        {
          since: versionOf('friends', 'neu', []),
          of: (id: string, body: string) => ['profile-post-save', { id, body, audience: 'private', files: [] }],
        },
      ],
      [
        'a group',
        (name: string) => ['conversation-create', { type: 'group', name }],
        async () => texts((await ask('conversations', {})).items, 'name'),
        'neu',
        {
          since: '',
          of: (conversation: string, name: string) => [
            'conversation-manage',
            { conversation, operation: 'rename', name },
          ],
        },
      ],
      [
        // Others have read it by then: what is said is said.
        'a message',
        (body: string) => ['message-send', { conversation: talk, body, files: [] }],
        async () => texts((await ask('messages', { conversation: talk })).items),
        'alt',
        undefined,
      ],
    ] as const
  ).entries()) {
    const [one, other] = [id(String(number)), id('abcde'.charAt(number))];
    const before = await read();
    const send = async (text: string, requestId: string): Promise<Answer> => {
      const [action, fields] = write(text) as [keyof ServerActions, object];
      return await ask(action, { ...fields, requestId });
    };
    const first = await send('alt', one);
    server.pass(86_400_000);
    assert.deepEqual(await send('alt', one), first, what);
    assert.deepEqual(await send('neu', one), first, what);
    assert.deepEqual((await read()).toSorted(), [...before, kept].toSorted(), what);
    // If somebody says the same once more, they mean it.
    for (const request of [other, id('fedcb'.charAt(number)).replace(/^./, '0')]) await send('noch eins', request);
    assert.equal((await read()).length, before.length + 3, what);
    if (!change) continue;
    // The author goes on with it on two devices, and presses here again only then: nothing newer is lost.
    const { since, ...edit } = change;
    for (const [text, status] of [
      ['vom Handy', 200],
      ['vom Rechner', since ? 409 : 200],
      ['vom Handy', 200],
    ] as const) {
      const [action, fields] = edit.of(String(first.id), text) as [keyof ServerActions, object];
      assert.equal((await ask(action, { ...fields, ...(since ? { since } : {}) })).status, status, `${what} ${text}`);
    }
    assert.deepEqual(await send('neu', one), first, what);
    assert.deepEqual((await read()).toSorted(), [...before, 'noch eins', 'noch eins', 'vom Handy'].toSorted(), what);
  }
});

test('after an update that is taken back, the server from before still notes what was made and said', async () => {
  const { accounts, database, levels } = openAlone<keyof ServerActions>(openLayers);
  const mira = await layAccount({ accounts, levels }, 'Mira');
  // The server from before an update knows of three columns.
  database.prepare('INSERT OR REPLACE INTO made_before VALUES (?, ?, ?)').run(mira.id, id('1'), 'made');
  assert.equal(openIdempotencyKeys(database).by(mira.id, id('1')), 'made');
  database.prepare(`INSERT INTO chat_messages VALUES (${Array(11).fill("'x'").join()})`).run();
});
