// The extension's Chromium build in a real browser, with the whole app or a scripted one on the other side.
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { type BrowserContext, chromium, type Worker } from 'playwright-core';
import { WebSocketServer } from 'ws';
import { ADDRESS_CASES } from '../app/shared/address-cases.ts';
import stores from '../app/shared/browser-stores.json' with { type: 'json' };
import { findBrowser } from '../platform/shell/find-browser.ts';
import { buildExtension } from '../tools/build-extension.ts';
import { until } from './app.ts';

interface Frame {
  readonly type: string;
  readonly tabs?: readonly { readonly url: string; readonly title: string }[];
  readonly allTabs?: readonly { readonly id: number; readonly url: string; readonly visible: boolean }[];
  readonly [field: string]: unknown;
}

/** What the extension would tell the app, word for word. */
async function listen(t: TestContext) {
  const server = createServer();
  const sockets = new WebSocketServer({ server });
  const raw: string[] = [];
  sockets.on('connection', (socket, { headers }) => {
    raw.push(`origin ${headers.origin}`);
    socket.on('message', (data) => {
      const text = String(data);
      raw.push(text);
      if (text.includes('"type":"auth"')) socket.send('{"type":"ready"}');
      if (text.includes('"type":"ping"')) socket.send('{"type":"pong"}');
    });
  });
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  t.after(() => {
    for (const socket of sockets.clients) socket.terminate();
    server.close();
  });
  const frames = () => raw.filter((text) => text.startsWith('{')).map((text): Frame => JSON.parse(text));
  return { port: (server.address() as AddressInfo).port, sockets, raw, frames };
}

async function browse(t: TestContext, port: number) {
  const folder = mkdtempSync(join(tmpdir(), 'extension-'));
  const path = join(await buildExtension(join(folder, 'built'), port), 'chromium');
  const context = await chromium.launchPersistentContext(join(folder, 'profile'), {
    executablePath: findBrowser(),
    args: [
      '--no-sandbox',
      `--disable-extensions-except=${path}`,
      `--load-extension=${path}`,
      // Pages of any name, and nothing outside this machine.
      '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE 127.0.0.1',
    ],
  });
  t.after(async () => {
    await context.close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
  });
  await context.route(/^https?:/, (route) => route.fulfill({ contentType: 'text/html', body: '<title>Seite</title>' }));
  const worker = context.serviceWorkers()[0] ?? (await context.waitForEvent('serviceworker'));
  return { context, worker, home: new URL('/', worker.url()).href };
}

const store = (worker: Worker, values: object) =>
  worker.evaluate(
    (values) =>
      (
        globalThis as unknown as { chrome: { storage: { local: { set(values: object): Promise<void> } } } }
      ).chrome.storage.local.set(values),
    values,
  );

const ALLOWED = { grantSetupComplete: true, pairingToken: 'ab12'.repeat(8) };

async function openAll(context: BrowserContext, addresses: readonly string[]): Promise<void> {
  await Promise.all(
    addresses.map(async (address) => {
      const page = await context.newPage();
      await page.goto(address).catch(() => undefined);
    }),
  );
}

test('nothing private leaves the browser, and nothing at all before the first choice', async (t) => {
  const app = await listen(t);
  const { context, worker } = await browse(t, app.port);
  const secrets = ADDRESS_CASES.filter(
    ({ raw, reason }) => reason !== 'public' && /^https?:/.test(raw) && URL.canParse(raw),
  );
  const addresses = ['https://shop.example/schuhe', ...secrets.slice(0, 60).map(({ raw }) => raw)];
  await openAll(context, addresses);
  assert.deepEqual(app.raw, []);

  await store(worker, ALLOWED);
  const full = await until(() => app.frames().find(({ tabs }) => tabs?.length === 1));
  assert.equal(app.raw[0], `origin chrome-extension://${stores.chromeExtensionId}`);
  assert.equal(full.tabs?.[0]?.url, 'https://shop.example/schuhe');
  for (const { url } of full.allTabs ?? []) {
    if (url !== 'https://shop.example/schuhe') assert.equal(url, new URL('/', url).href);
  }
});

test('the popup tells the truth, hides a tab, and finds the app again', async (t) => {
  const app = await listen(t);
  const { context, home } = await browse(t, app.port);
  const popup = await context.newPage();
  await popup.goto(`${home}popup.html`);
  await popup.locator('#language').selectOption('de');
  const status = popup.locator('#status');
  await until(async () => (await status.textContent()) === 'Aus · Dieser Browser überträgt keine Tabs.');

  await popup.getByText('Ausgewählte Funktionen aktivieren').click();
  await popup.getByText('Verbinde diesen Browser einmal mit deiner App.').waitFor();
  await popup.locator('#code').fill('AB12 '.repeat(8));
  await popup.getByText('Code speichern & verbinden').click();
  await popup.getByText('Verbunden · 0 Web-Tabs').waitFor();

  const page = await context.newPage();
  await page.goto('https://shop.example/schuhe');
  await popup.getByText('Verbunden · 1 Web-Tabs').waitFor();
  await popup.locator('#eye').click();
  await popup.getByText('Unsichtbar · Chat ausgeschaltet').waitFor();
  const hidden = await until(() => app.frames().findLast(({ allTabs }) => allTabs?.some(({ visible }) => !visible)));
  assert.deepEqual(hidden.tabs, []);

  for (const socket of app.sockets.clients) socket.close(1001);
  await popup.getByText('Bitte die Tivora-App auf diesem Rechner öffnen.').waitFor();
  await popup.getByText('Verbunden · 0 Web-Tabs').waitFor();
});
