// The road that the product is there for: a tab opens in Mira's browser, and she reads what Jonas writes on that page.
import assert from 'node:assert/strict';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { TestContext } from 'node:test';
import type { Page } from 'playwright-core';
import { startProductServer } from '../product-server/server.ts';
import { call, newProfile, removeProfile, startApp, state } from './app.ts';
import { until } from './waiting.ts';

async function freePort(): Promise<number> {
  const server = createServer();
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  const { port } = server.address() as AddressInfo;
  await new Promise((done) => server.close(done));
  return port;
}

/** A browser whose extension looks for the app at this port, and uses this code. */
export type Browse = (port: number, pairingToken: string) => Promise<{ open(address: string): Promise<unknown> }>;

export async function meet(t: TestContext, browse: Browse): Promise<void> {
  const server = await startProductServer({
    dataDir: newProfile(),
    sites: { 'shop.example': () => ({ body: 'A shop', headers: { 'Content-Type': 'text/html' } }) },
  });
  const profiles = [newProfile(), newProfile()];
  const port = await freePort();
  const apps = await Promise.all(
    profiles.map((dataDir, place) =>
      startApp({ dataDir, mapping: server.mapping, ...(place === 0 ? { args: [`--bridge-port=${port}`] } : {}) }),
    ),
  );
  t.after(async () => {
    await Promise.all(apps.map((app) => app.quit()));
    await server.close();
    profiles.forEach(removeProfile);
  });
  const [mira, jonas] = apps.map(({ page }) => page) as [Page, Page];
  const { code } = (await call(mira, 'pairing-code')) as { code: string };
  const browser = await browse(port, code.replaceAll(' ', '').toLowerCase());
  await until(async () => (await state(mira)).pluginConnected);

  await browser.open('http://shop.example/schuhe');
  await call(jonas, 'add-page', 'shop.example/schuhe');
  const room = await until(async () =>
    (await state(mira)).rooms.find(({ scope, count }) => scope === 'page' && count === 2),
  );
  assert.deepEqual(await call(jonas, 'send-message', { text: 'Passen die?', room: room.id }), { ok: true });
  await call(mira, 'select-room', room.id);
  await mira.getByText('Passen die?').waitFor();
}
