import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createFetch, HttpError, type HttpReply } from '../../../platform/network/client.ts';
import { startProductServer } from '../../../product-server/server.ts';
import { layAccount } from '../../../tests/accounts.ts';
import { temporary } from '../../../tests/temporary.ts';
import { OFFICIAL_CHAT } from '../../shared/build-settings.ts';
import { isUnanswered } from '../../shared/user-error.ts';
import { type Asker, createAskServer, readReply, TALKS_AWAY, toldOfTalks, UNREACHABLE } from './ask-server.ts';

test('only what got no answer is marked as such, also in the words of somebody’s conversations', async () => {
  const reply = (status: number, body: string): Promise<HttpReply> =>
    Promise.resolve({ status, headers: {}, body: Buffer.from(body) });
  const busy = '{"ok":false,"error":"Der Server ist ausgelastet."}';
  for (const [exchange, text, unanswered] of [
    [Promise.reject(new HttpError('unreachable')), UNREACHABLE, true],
    [Promise.reject(new HttpError('timeout')), UNREACHABLE, true],
    [reply(302, '{"ok":true}'), UNREACHABLE, true],
    [reply(502, '<h1>Bad gateway</h1>'), UNREACHABLE, true],
    [reply(503, busy), 'Der Server ist ausgelastet.', true],
    [reply(404, '<h1>Not found</h1>'), UNREACHABLE, false],
    [reply(500, '{"ok":false}'), 'Der Vorgang konnte nicht abgeschlossen werden.', false],
    [reply(403, '{"ok":false,"error":"Nein."}'), 'Nein.', false],
  ] as const) {
    const error: Error = await readReply(exchange).then(
      () => assert.fail(),
      (failure) => failure,
    );
    assert.deepEqual([error.message, isUnanswered(error)], [text, unanswered]);
    const told = toldOfTalks(error) as Error;
    assert.deepEqual([told.message, isUnanswered(told)], [text === UNREACHABLE ? TALKS_AWAY : text, unanswered]);
  }
});

test('a long list comes again only once it has changed, and to each account its own', async (t) => {
  const server = await startProductServer({ dataDir: temporary() });
  t.after(server.close);
  const fetch = createFetch(server.mapping);
  const lengths: number[] = [];
  const ask = createAskServer(async (request) => {
    const reply = await fetch(request);
    lengths.push(reply.body.length);
    return reply;
  });
  async function signIn(name: string): Promise<Asker> {
    const accountToken = server.accounts.signIn((await layAccount(server, name)).id).token;
    return { serverUrl: OFFICIAL_CHAT, accountServer: OFFICIAL_CHAT, accountToken, anonymous: false };
  }
  const [mira, jonas] = [await signIn('Mira'), await signIn('Jonas')];
  const keep = (title: string) =>
    ask(mira, { action: 'favorite-set', kind: 'page', url: `https://${title}.example/`, title, value: true });
  const favourites = async (asker: Asker) => {
    const { items } = await ask(asker, { action: 'favorites' });
    return [(items as object[]).length, lengths.at(-1) === 0];
  };
  for (let count = 0; count < 20; count++) await keep(`seite${count}`);
  assert.deepEqual(
    [await favourites(mira), await favourites(mira)],
    [
      [20, false],
      [20, true],
    ],
  );
  assert.deepEqual(await favourites(jonas), [0, false]);
  await keep('neu');
  assert.deepEqual(
    [await favourites(mira), await favourites(mira)],
    [
      [21, false],
      [21, true],
    ],
  );
});
