// Several people with an app each, and a server between them.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { LOCAL_RELAY, OFFICIAL_CHAT } from '../app/shared/build-settings.ts';
import { type MemoryApp, openApp, openServer } from './memory-app.ts';

const SHOES = 'shop.example/schuhe';

const reads = (app: MemoryApp, ...wanted: readonly string[]) =>
  app.until(({ messages }) => messages.map(({ name, text }) => `${name}: ${text}`).join() === wanted.join());

async function meet(serverUrl: string, ...apps: readonly MemoryApp[]) {
  for (const app of apps) {
    const { config } = await app.state();
    assert.deepEqual(await app.call('save-settings', { ...config, serverUrl, excluded: '' }), { ok: true });
    assert.deepEqual(await app.call('add-page', SHOES), { ok: true, url: `https://${SHOES}` });
  }
  const rooms = apps.map((app) =>
    app.until((state) => state.rooms.find(({ scope, count }) => scope === 'page' && count === apps.length)),
  );
  return (await Promise.all(rooms))[0] ?? assert.fail();
}

for (const [name, serverUrl] of [
  ['the relay', LOCAL_RELAY],
  ['the product server', OFFICIAL_CHAT],
] as const) {
  test(`two people write to each other through ${name}, also what one of them missed`, async (t) => {
    const server = await openServer(t, 'shop.example');
    const args = [`--relay-port=${new URL(LOCAL_RELAY).port}`];
    const mira = await openApp(t, { server, args, name: 'Mira' });
    const jonas = await openApp(t, { server, args, name: 'Jonas' });
    const room = await meet(serverUrl, mira, jonas);
    assert.equal(room.host, 'shop.example');
    assert.deepEqual(await mira.call('send-message', { text: 'Passen die?', room: room.id }), { ok: true });
    await reads(jonas, 'Mira: Passen die?');

    await jonas.call('toggle-pause');
    await mira.until(({ rooms }) => rooms.every(({ count }) => count === 1));
    await mira.call('send-message', 'Hallo?');
    await reads(mira, 'Mira: Passen die?', 'Mira: Hallo?');
    await jonas.call('toggle-pause');
    await reads(jonas, 'Mira: Passen die?', 'Mira: Hallo?');
  });
}
