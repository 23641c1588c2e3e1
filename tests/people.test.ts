// Several people with an app each, and a server between them.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { OFFICIAL_CHAT } from '../app/shared/build-settings.ts';
import { freePort } from './meeting.ts';
import { type MemoryApp, openApp, openServer } from './memory-app.ts';

const SHOP = 'shop.example';
const SHOES = `${SHOP}/schuhe`;

const reads = (app: MemoryApp, ...wanted: readonly string[]) =>
  app.until(({ messages }) => messages.map(({ name, text }) => `${name}: ${text}`).join() === wanted.join());

/** Brings all of them to one page, and gives its room. */
async function meet(serverUrl: string, ...apps: readonly MemoryApp[]) {
  for (const app of apps) {
    const { config } = await app.state();
    assert.deepEqual(await app.call('save-settings', { ...config, serverUrl, excluded: '' }), { ok: true });
    assert.deepEqual(await app.call('add-page', SHOES), { ok: true, url: `https://${SHOES}` });
  }
  const [room] = await Promise.all(
    apps.map((app) =>
      app.until(({ rooms }) => rooms.find(({ scope, count }) => scope === 'page' && count === apps.length)),
    ),
  );
  return room ?? assert.fail();
}

for (const name of ['the relay', 'the product server'] as const) {
  test(`people write to each other through ${name}, and a cut costs nothing`, async (t) => {
    const server = await openServer(t, SHOP);
    // The usual port would be shared with all apps of this machine, and a relay that ends takes its words along.
    const relayPort = await freePort();
    const serverUrl = name === 'the relay' ? `ws://127.0.0.1:${relayPort}` : OFFICIAL_CHAT;
    const args = [`--relay-port=${relayPort}`];
    const open = (name: string) => openApp(t, { server, args, name });
    const [zoe, mira, jonas] = [await open('Zoe'), await open('Mira'), await open('Jonas')];
    const room = await meet(serverUrl, zoe, mira, jonas);
    assert.equal(room.host, SHOP);
    assert.deepEqual(await mira.call('send-message', { text: 'Passen die?', room: room.id }), { ok: true });
    for (const app of [zoe, mira, jonas]) await reads(app, 'Mira: Passen die?');

    // Jonas pauses, Mira writes on, and he finds it when he is back.
    await jonas.call('toggle-pause');
    await mira.until(({ rooms }) => rooms.every(({ count }) => count === 2));
    await mira.call('send-message', 'Hallo?');
    await reads(mira, 'Mira: Passen die?', 'Mira: Hallo?');
    await jonas.call('toggle-pause');
    await reads(jonas, 'Mira: Passen die?', 'Mira: Hallo?');

    // What is between them is gone for a moment: afterwards nothing is lost, and nothing counted twice.
    await jonas.call('add-page', `${SHOP}/socken`);
    if (name === 'the relay') {
      // The first app had opened the relay for all.
      await zoe.quit();
      await mira.until(({ rooms }) => rooms.some(({ id, count }) => id === room.id && count === 2));
    } else {
      server.fail('/api.php', { kind: 'status', status: 503 });
      await Promise.all([mira, jonas].map((app) => app.until(({ connected }) => !connected)));
      server.fail('/api.php');
      await Promise.all([mira, jonas].map((app) => app.until(({ connected }) => connected)));
    }
    assert.deepEqual(await mira.call('send-message', { text: 'Wieder da', room: room.id }), { ok: true });
    await jonas.until(({ rooms }) => rooms.some(({ id, unread }) => id === room.id && unread === 1));
    await jonas.call('select-room', room.id);
    await reads(jonas, 'Mira: Passen die?', 'Mira: Hallo?', 'Mira: Wieder da');
  });
}
