// Chromium and Firefox beside one app: what the web app sees of them, who it is signed in as, and what a page's
// visitors learn of each other.
import assert from 'node:assert/strict';
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { chatsFor } from '../app/shared/addresses/urls.ts';
import { OFFICIAL_CHAT } from '../app/shared/build-settings.ts';
import { layerFor } from '../app/shared/layers/second-layer.ts';
import { createFetch } from '../platform/network/client.ts';
import { startProductServer } from '../product-server/server.ts';
import { buildExtension } from '../tools/build-extension.ts';
import { layAccount } from './accounts.ts';
import { ALLOWED, asDeveloper, browseChromium, type Extension, popupPictures, store } from './chromium-extension.ts';
import { browseFirefox, FIREFOX, proxyTo } from './firefox-extension.ts';
import { freePort } from './meeting.ts';
import { openApp, through } from './memory-app.ts';
import { accessible } from './pictures.ts';
import { temporary } from './temporary.ts';
import { until } from './waiting.ts';
import { inWebApp, lastHeard, webApp } from './web-app.ts';

const SHOES = 'https://shop.example/schuhe';
const SOCKS = 'https://shop.example/socken';
const shop = () => ({ body: '<title>Laden</title><p>Gute Schuhe</p>', headers: { 'Content-Type': 'text/html' } });

interface Api extends Extension {
  readonly action: { getTitle(of: { tabId: number }): Promise<string> };
  readonly tabs: { query(of: object): Promise<{ id: number; url: string }[]> };
  readonly contextMenus: { readonly onClicked: { dispatch(...told: unknown[]): void } };
}

test('the web app sees both browsers, and signs in through the app', {
  skip: !FIREFOX && 'Firefox is not installed',
}, async (t) => {
  const server = await startProductServer({
    dataDir: temporary(),
    sites: { 'tivora.example': webApp, 'shop.example': shop },
  });
  t.after(server.close);
  const port = await freePort();
  const { email, password } = await layAccount(server, 'Mira');
  const app = await openApp(t, { server, args: [`--bridge-port=${port}`] });
  const signIn = () => through(app, () => app.call('sign-in', { action: 'login', email, password }));
  await signIn();
  const { code } = await app.call('pairing-code');
  const pairingToken = code.replaceAll(' ', '').toLowerCase();
  const [{ context, worker, home }, firefox] = await Promise.all([
    browseChromium(t, { port, mapping: server.mapping }),
    proxyTo(t, server.mapping).then((proxy) => browseFirefox(t, { app: port, proxy }, pairingToken)),
  ]);
  await store(worker, { ...ALLOWED, pairingToken });
  const page = await context.newPage();
  await page.goto('https://tivora.example/app/');
  const shoes = await context.newPage();
  await shoes.goto(SHOES);
  await firefox.open(SOCKS);

  // Somebody else comes to the same page, and the button tells it.
  await shoes.bringToFront();
  const title = () =>
    worker.evaluate(async (address) => {
      const { action, tabs } = (globalThis as unknown as { chrome: Api }).chrome;
      const tab = (await tabs.query({})).find(({ url }) => url === address);
      return tab ? action.getTitle({ tabId: tab.id }) : '';
    }, SHOES);
  await until(async () => /People in the chat/.test(await title()));
  const [layer, chats] = [layerFor(SHOES), chatsFor(SHOES)];
  const names = { layer: layer?.id, page: chats?.page.id, site: chats?.site.id, url: SHOES };
  const body = JSON.stringify({ action: 'pulse', visitor: 'ab'.repeat(32), pages: [names] });
  const url = new URL('site-activity.php', OFFICIAL_CHAT).href;
  await createFetch(server.mapping)({ url, method: 'POST', body, timeout: 60_000, limit: 4096 });
  // Whenever another page opens, the browser asks anew.
  await page.goto('https://tivora.example/app/?neu');
  await until(async () => /This page has a community/.test(await title()));
  // The popup’s numbers are those that the app shows at the same moment.
  const popup = await context.newPage();
  await popup.setViewportSize({ width: 360, height: 1900 });
  await shoes.bringToFront();
  await popup.goto(`${home}popup.html`);
  await until(async () => {
    const { rooms } = await app.state();
    const [chat = 0, site = 0] = ['page', 'site'].map((scope) => rooms.find((room) => room.scope === scope)?.count);
    const [browsers, ...more] = await popup.locator('.counts b').allTextContents();
    return [browsers, ...more.slice(-2)].join() === `2,${chat},${site}`;
  });
  await popupPictures(popup, 'lively');
  await accessible(popup);

  const opened = context.waitForEvent('page');
  await worker.evaluate(async (address) => {
    const { contextMenus, tabs } = (globalThis as unknown as { chrome: Api }).chrome;
    const tab = (await tabs.query({})).find(({ url }) => url === address);
    const click = {
      menuItemId: 'tivora-discuss-selection',
      pageUrl: address,
      frameId: 0,
      selectionText: 'Gute Schuhe',
    };
    contextMenus.onClicked.dispatch(click, tab);
  }, SHOES);
  const draft = await opened;
  await draft.waitForURL(/#quote=Gute\+Schuhe&source=https%3A%2F%2Fshop\.example%2Fschuhe$/);

  // Both browsers stand in the web app, and one of them does what it says.
  await until(async () => (await lastHeard(page, 'tabs'))?.tabs?.some(({ url }) => url === SHOES));
  const other = () =>
    until(async () => {
      const { browsers = [] } = (await lastHeard(page, 'hub')) ?? {};
      return browsers.find(({ platform }) => platform === 'firefox');
    });
  const socks = await until(async () => (await other()).tabs.find(({ url }) => url === SOCKS));
  const { clientId } = await other();
  await inWebApp(page, `say('visibility', ${JSON.stringify({ clientId, tabId: socks.id, visible: false })})`);
  await until(async () => !(await other()).tabs.some(({ url }) => url === SOCKS));
  await app.until(({ browsers }) =>
    browsers.some(({ tabs }) => tabs.some(({ url, visible }) => url === SOCKS && !visible)),
  );

  // Each of the two signs out alone.
  const me = () => inWebApp<{ user?: { username: string } }>(page, "ask('me')");
  assert.equal((await me()).user, undefined);
  assert.equal((await inWebApp<{ ok: boolean }>(page, 'signIn()')).ok, true);
  assert.equal((await me()).user?.username, 'Mira');
  await inWebApp(page, "ask('logout')");
  assert.equal((await me()).user, undefined);
  assert.equal((await app.state()).account?.username, 'Mira');
  await inWebApp(page, 'signIn()');
  await through(app, () => app.call('sign-out'));
  assert.equal((await me()).user?.username, 'Mira');
  assert.equal((await inWebApp<{ ok: boolean }>(page, 'signIn()')).ok, false, 'a guest signs nobody in');
});

test('an unpacked extension takes the newer files that the app brought', async (t) => {
  const extension = join(temporary(), 'Browser-Erweiterungen');
  const versions = { chromium: { version: '0.38.17' }, firefox: { version: '0.38.5' } };
  const server = await startProductServer({ dataDir: temporary(), feeds: { '/versions.json': versions } });
  t.after(server.close);
  const port = await freePort();
  await buildExtension(extension, port);
  const app = await openApp(t, { server, args: [`--bridge-port=${port}`], extensions: extension });
  const folder = join(app.dataDir, 'Browser-Erweiterungen', 'chromium');
  // The app copies the extension's files beside everything else that it does.
  const sizes = (path: string) =>
    readdirSync(path, { recursive: true }).map((file) => `${file} ${statSync(join(path, String(file))).size}`);
  const brought = sizes(join(extension, 'chromium')).sort().join();
  await until(() => existsSync(folder) && sizes(folder).sort().join() === brought);
  const { context, worker, home } = await browseChromium(t, { port, mapping: server.mapping, extension: folder });
  const { code } = await app.call('pairing-code');
  await store(worker, { ...ALLOWED, pairingToken: code.replaceAll(' ', '').toLowerCase() });
  const version = () => app.until(({ plugins: [plugin] }) => plugin?.version);
  assert.equal(await version(), '0.38.16');

  await asDeveloper(context);
  const file = join(folder, 'manifest.json');
  writeFileSync(file, readFileSync(file, 'utf8').replace('"version": "0.38.16"', '"version": "0.38.17"'));
  const popup = await context.newPage();
  await popup.goto(`${home}popup.html#plugin-update`);
  await app.until(({ plugins: [plugin] }) => plugin?.version === '0.38.17');
});
