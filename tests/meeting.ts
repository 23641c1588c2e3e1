// The road that the product is there for: a tab opens in Mira's browser, and she reads what Jonas writes on that page.
import assert from 'node:assert/strict';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { TestContext } from 'node:test';
import { openApp, openServer } from './memory-app.ts';

export async function freePort(): Promise<number> {
  const server = createServer();
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  const { port } = server.address() as AddressInfo;
  await new Promise((done) => server.close(done));
  return port;
}

/** A browser whose extension looks for the app at this port, and uses this code. */
export type Browse = (port: number, pairingToken: string) => Promise<{ open(address: string): Promise<unknown> }>;

export async function meet(t: TestContext, browse: Browse): Promise<void> {
  const server = await openServer(t, 'shop.example');
  const port = await freePort();
  const mira = await openApp(t, { server, args: [`--bridge-port=${port}`] });
  const jonas = await openApp(t, { server, name: 'Jonas' });
  const { code } = await mira.call('pairing-code');
  const browser = await browse(port, code.replaceAll(' ', '').toLowerCase());
  await mira.until(({ pluginConnected }) => pluginConnected);

  await browser.open('http://shop.example/schuhe');
  await jonas.call('add-page', 'shop.example/schuhe');
  const room = await mira.until(({ rooms }) => rooms.find(({ scope, count }) => scope === 'page' && count === 2));
  assert.deepEqual(await jonas.call('send-message', { text: 'Passen die?', room: room.id }), { ok: true });
  await mira.call('select-room', room.id);
  await mira.until(({ messages }) => messages.some(({ name, text }) => name === 'Jonas' && text === 'Passen die?'));
}
