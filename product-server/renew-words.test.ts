import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ServerActions } from '../app/shared/server-actions.ts';
import { layAccount } from '../tests/accounts.ts';
import { openAlone } from '../tests/endpoint.ts';
import { layContent } from '../tests/layers.ts';
import { until } from '../tests/waiting.ts';
import { renewWords } from './renew-words.ts';
import { openLayers } from './server-actions.ts';

test('an İ is found as an i on boards and in messages, also where it was kept in another form', async () => {
  const server = openAlone<keyof ServerActions>(openLayers);
  const { database } = server;
  const mira = await layAccount(server, 'Mira');
  const { token } = server.accounts.signIn(mira.id);
  const title = 'İyi akşamlar İstanbul';
  layContent(server, mira, 'https://shop.example/', { title });
  const { id } = await server.ask('conversation-create', { type: 'group', name: 'Chor' }, token);
  await server.ask('message-send', { conversation: id, body: title, files: [] }, token);
  // There are more rows than one piece takes.
  for (let at = 0; at < 250; at++) layContent(server, mira, 'https://shop.example/', { title: `${at}` });

  const found = async (query: string) => {
    const posts = await server.ask('search', { query, type: 'all', sort: 'new', offset: 0, anonymous: false }, token);
    const messages = await server.ask('message-search', { query, offset: 0 }, token);
    return [posts.items, messages.items].map((items) => (items as object[]).length).join();
  };
  const all = async () => Promise.all(['istanbul', 'İSTANBUL', 'İYİ', 'iyi', 'yi', 'akşam'].map(found));
  assert.deepEqual(new Set(await all()), new Set(['1,1']));

  const tables = [
    ['layer_words', 'layer_words_from'],
    ['conversation_messages', 'conversation_words_from'],
  ] as const;
  for (const [table, progress] of tables) {
    database.exec(`UPDATE ${table} SET words = 'i\u0307yi akşamlar i\u0307stanbul' WHERE words LIKE '%istanbul%';
      UPDATE ${progress} SET number = (SELECT max(number) + 1 FROM ${table})`);
  }
  assert.equal(await found('istanbul'), '0,0');
  for (const [table, progress] of tables) renewWords(database, table, progress);
  await until(async () => (await found('istanbul')) === '1,1');
  assert.deepEqual(new Set(await all()), new Set(['1,1']));
});
