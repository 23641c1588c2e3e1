// Two apps with profiles of their own meet on one page.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { LOCAL_RELAY, OFFICIAL_CHAT } from '../app/shared/build-settings.ts';
import { startProductServer } from '../product-server/server.ts';
import { call, newProfile, removeProfile, startApp, state } from './app.ts';
import { until } from './waiting.ts';

const texts = async (page: Page) => (await state(page)).messages.map(({ name, text }) => `${name}: ${text}`);

for (const [name, serverUrl] of [
  ['the relay', LOCAL_RELAY],
  ['the product server', OFFICIAL_CHAT],
] as const) {
  test(`two people write to each other through ${name}, and a cut costs nothing`, async (t) => {
    const profiles = [newProfile(), newProfile()];
    const server = await startProductServer({
      dataDir: newProfile(),
      sites: { 'shop.example': () => ({ body: 'A shop', headers: { 'Content-Type': 'text/html' } }) },
    });
    t.after(async () => {
      await server.close();
      profiles.forEach(removeProfile);
    });
    const args = [`--relay-port=${new URL(LOCAL_RELAY).port}`];
    const apps = await Promise.all(profiles.map((dataDir) => startApp({ dataDir, mapping: server.mapping, args })));
    t.after(() => Promise.all(apps.map((app) => app.quit())));
    const [mira, jonas] = apps.map(({ page }) => page) as [Page, Page];

    for (const [page, person] of [
      [mira, 'Mira'],
      [jonas, 'Jonas'],
    ] as const) {
      const settings = { serverUrl, name: person, excluded: '', allowInsecure: false };
      assert.deepEqual(await call(page, 'save-settings', settings), { ok: true });
      const added = await call(page, 'add-page', 'shop.example/schuhe');
      assert.deepEqual(added, { ok: true, url: 'https://shop.example/schuhe' });
      await until(async () => (await state(page)).connected);
    }
    const room = await until(async () =>
      (await state(mira)).rooms.find(({ scope, count }) => scope === 'page' && count === 2),
    );
    assert.equal(room.host, 'shop.example');

    assert.deepEqual(await call(mira, 'send-message', { text: 'Passen die?', room: room.id }), { ok: true });
    await until(async () => (await texts(jonas)).length === 1);
    assert.deepEqual(await texts(jonas), ['Mira: Passen die?']);

    // Jonas pauses, Mira writes on, and he finds it when he is back.
    await call(jonas, 'toggle-pause');
    await until(async () => (await state(mira)).rooms.every(({ count }) => count === 1));
    await call(mira, 'send-message', 'Hallo?');
    await until(async () => (await texts(mira)).length === 2);
    await call(jonas, 'toggle-pause');
    await until(async () => (await texts(jonas)).length === 2);

    // The server is gone for a moment: afterwards nothing is lost, and nothing counted twice.
    if (serverUrl !== OFFICIAL_CHAT) return;
    await call(jonas, 'add-page', 'shop.example/socken');
    server.fail('/api.php', { kind: 'status', status: 503 });
    await until(async () => !(await state(mira)).connected && !(await state(jonas)).connected);
    server.fail('/api.php');
    await until(async () => (await state(mira)).connected);
    await call(mira, 'send-message', { text: 'Wieder da', room: room.id });
    const unread = async () => (await state(jonas)).rooms.find(({ id }) => id === room.id)?.unread;
    await until(async () => (await unread()) === 1);
    await call(jonas, 'select-room', room.id);
    await until(async () => (await texts(jonas)).length === 3);
    assert.deepEqual(await texts(jonas), ['Mira: Passen die?', 'Mira: Hallo?', 'Mira: Wieder da']);
  });
}
