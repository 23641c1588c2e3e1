// What members learn of their friends' whereabouts, and what they tell the makers, through whole apps and the server.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { layAccount } from './accounts.ts';
import { openApp, openServer, through } from './memory-app.ts';
import { askFrom } from './saved-pages.ts';
import { until } from './waiting.ts';

test('a friend shows as online until they block; an application and the wish for news are kept', async (t) => {
  const server = await openServer(t);
  async function member(name: string) {
    const { id, email, password } = await layAccount(server, name);
    const app = await openApp(t, { server, name });
    await through(app, () => app.call('sign-in', { action: 'login', email, password }));
    await app.until(({ account }) => account?.username === name);
    return { app, id, ask: askFrom(app) };
  }
  const [mira, jonas] = [await member('Mira'), await member('Jonas')];
  const online = async () => (await mira.ask('friends-online', {})).items.map(({ username }) => username).join();

  await mira.ask('friendship', { user: jonas.id, operation: 'request' });
  await jonas.ask('friendship', { user: mira.id, operation: 'accept' });
  await until(async () => (await online()) === 'Jonas');
  await jonas.ask('block', { username: 'Mira', value: true });
  assert.equal(await online(), '');

  const motivation = 'Weil ich gern für Ruhe sorge.';
  const sent = await mira.app.call('manage-account', { action: 'moderator-application-submit', motivation });
  assert.ok(sent.ok, JSON.stringify(sent));
  assert.deepEqual(await mira.app.call('manage-account', { action: 'moderator-application-get' }), sent);
  await mira.ask('release-mail-set', { enabled: true });
  assert.equal((await mira.ask('release-mail-get', {})).enabled, true);
});
