// What members learn of their friends' whereabouts, and what they tell the makers, through whole apps and the server.
import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import type { ParticipantList } from '../app/shared/chat/chat-protocol.ts';
import { NOTHING_KNOWN, withAnswer } from '../app/shared/conversations/known-conversations.ts';
import { layerFor } from '../app/shared/layers/second-layer.ts';
import type { ProductServer } from '../product-server/server.ts';
import { layAccount } from './accounts.ts';
import { openApp, openServer, through } from './memory-app.ts';
import { askFrom } from './saved-pages.ts';
import { until } from './waiting.ts';

async function openMember(t: TestContext, server: ProductServer, name: string) {
  const { id, email, password } = await layAccount(server, name);
  const app = await openApp(t, { server, name });
  await through(app, () => app.call('sign-in', { action: 'login', email, password }));
  await app.until(({ account }) => account?.username === name);
  return { app, id, ask: askFrom(app) };
}

test('a friend shows as online until they block; an application and the wish for news are kept', async (t) => {
  const server = await openServer(t);
  const [mira, jonas] = [await openMember(t, server, 'Mira'), await openMember(t, server, 'Jonas')];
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

test('in whichever way somebody hides, a friend on the same page finds them nowhere until they show themselves', async (t) => {
  const url = 'https://shop.example/schuhe';
  const server = await openServer(t, 'shop.example');
  const [mira, jonas] = [await openMember(t, server, 'Mira'), await openMember(t, server, 'Jonas')];
  await mira.ask('friendship', { user: jonas.id, operation: 'request' });
  await jonas.ask('friendship', { user: mira.id, operation: 'accept' });
  await jonas.ask('conversation-create', { type: 'dm', username: 'Mira' });
  for (const { app } of [mira, jonas]) await app.call('add-page', url);
  await mira.app.call('layer-request', { action: 'open', url });
  const page = layerFor(url)?.id ?? '';
  const room = await jonas.app.until(({ rooms }) => rooms.find((each) => each.url === url)?.id);

  async function found(): Promise<string> {
    const { members = [] } = (await jonas.app.call('participants', room)) as Partial<ParticipantList>;
    const { people } = await jonas.ask('people', { layer: page });
    const [face] = (await jonas.ask('avatars', { targets: [{ user: mira.id }] })).items;
    const [talk] = withAnswer(NOTHING_KNOWN, await jonas.ask('conversations', { known: [] })).items;
    const places = {
      chat: members.some(({ id }) => id === mira.id),
      page: people.some(({ user }) => user === mira.id),
      face: face?.presence,
      friends: (await jonas.ask('friends-online', {})).items.length > 0,
      talk: talk?.members.find(({ user }) => user === mira.id)?.presence,
    };
    return Object.entries(places)
      .flatMap(([name, shown]) => (shown ? name : []))
      .join(' ');
  }
  const prefs = (shown: boolean) => mira.ask('prefs', { prefs: { websiteVisible: shown, layerVisible: shown } });
  for (const [way, hide] of Object.entries({
    pause: (on: boolean) => mira.app.call('toggle-pause', on),
    anonymous: (on: boolean) => mira.app.call('anonymous', on),
    guest: (on: boolean) => mira.app.call('workspace', { chatMode: on ? 'guest' : 'account' }),
    preferences: (on: boolean) => prefs(!on),
    block: (on: boolean) => mira.ask('block', { username: 'Jonas', value: on }),
  })) {
    await until(async () => (await found()) === 'chat page face friends talk');
    await hide(true);
    await until(async () => (await found()) === '');
    // The answer comes once her app has reported anew.
    await mira.ask('prefs', { prefs: {} });
    assert.equal(await found(), '', way);
    await hide(false);
  }
});
