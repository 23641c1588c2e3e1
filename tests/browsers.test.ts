// A browser pairs, its tabs become rooms, and the app goes along with it: hidden, followed, asleep and awake again.
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { test } from 'node:test';
import { roomFor } from '../app/shared/addresses/urls.ts';
import type { AppState } from '../app/shared/app-state.ts';
import { GAVE_UP } from '../app/shared/browsers/extension-protocol.ts';
import { layerFor } from '../app/shared/layers/second-layer.ts';
import type { RequestName } from '../app/shared/requests.ts';
import { call as callFrom, startApp, state as stateOf } from './app.ts';
import { freePort } from './meeting.ts';
import { openApp, openServer } from './memory-app.ts';
import { accessible, picture } from './pictures.ts';
import { dial } from './scripted-browser.ts';
import { temporary } from './temporary.ts';
import { until } from './waiting.ts';

const SHOES = { id: 1, url: 'https://shop.example/schuhe', title: 'Wanderschuhe', active: true };
const SOCKS = { id: 2, url: 'https://shop.example/socken', title: 'Socken' };
const MAIL = { id: 3, url: 'https://mail.google.com/mail/u/0/#inbox', title: 'Posteingang (3)' };

test('what the sidebar may ask of a browser, and what not', async (t) => {
  // Somebody else has the port for a moment.
  const squatter = createServer().listen(0, '127.0.0.1');
  await once(squatter, 'listening');
  const { port } = squatter.address() as AddressInfo;
  const app = await openApp(t, { server: await openServer(t), args: [`--bridge-port=${port}`] });
  await app.until(({ bridgeError }) => bridgeError);
  squatter.close();
  await app.until(({ bridgeReady }) => bridgeReady);

  const { code: token } = await app.call('pairing-code');
  const browser = await dial({ port, token });
  const port8443 = { id: 5, url: 'https://shop.example:8443/lager' };
  browser.report([SHOES, SOCKS, MAIL, { id: 4, url: 'https://intranet.shop.example/login?token=1' }, port8443]);
  const group = ({ browsers }: AppState) => browsers.find(({ name, count }) => name === 'Chromium' && count === 5);
  const { id: browserId } = await app.until(group);
  const gone = { ok: false, error: 'Dieser Tab ist nicht mehr geöffnet.' };
  for (const [name, value, reply] of [
    [
      'tab-visibility',
      { browserId, tabId: 3, visible: false },
      { ok: true, browserSynced: false, publicHomeOnly: true },
    ],
    ['tab-visibility', { browserId, tabId: 9, visible: false }, gone],
    ['tab-visibility', { browserId, tabId: 1, visible: 1 }, gone],
    ['browser-view', { order: [browserId, 'workspace-favorites'] }, { ok: true }],
    ['browser-view', { order: [browserId] }, { ok: false }],
    ['browser-view', { order: [browserId, browserId] }, { ok: false }],
    ['browser-view', { id: browserId, collapsed: true }, { ok: true }],
    ['browser-view', { id: 'unknown', collapsed: true }, { ok: false }],
    ['browser-view', { id: browserId, collapsed: false }, { ok: true }],
    ['follow-browser', { key: 1 }, { ok: false }],
    [
      'open-page',
      { url: port8443.url, browserId, tabId: 5, mode: 'layer' },
      { ok: true, url: port8443.url, mode: 'layer', chatDisabled: false, websiteUnconfirmed: true },
    ],
    ['hide-page', { url: SHOES.url, hidden: true }, { ok: true }],
  ] as const) {
    assert.deepEqual(await app.call(name, value as never), reply, JSON.stringify(value));
  }
  assert.deepEqual((await app.state()).browserView, { order: [browserId, 'workspace-favorites'], collapsed: {} });
  // Shown again here, it is shown again everywhere.
  const shown = app.call('tab-visibility', { browserId, tabId: 1, visible: true });
  browser.send({ type: 'control-result', requestId: (await browser.next('tab-visibility')).requestId, ok: true });
  assert.deepEqual(await shown, { ok: true, browserSynced: true });
  assert.deepEqual((await app.state()).config.hiddenPages, []);

  await app.call('replace-pairing-token');
  assert.equal(await browser.closed, '1008 Pairing changed');
  await app.until((state) => !group(state));
  await assert.rejects(dial({ port, token }), /Code does not match/);
});

test('what somebody turned to doesn’t give way to the browser’s tab', async (t) => {
  const server = await openServer(t, 'shop.example');
  const port = await freePort();
  const app = await openApp(t, { server, name: 'Mira', args: [`--bridge-port=${port}`] });
  const jonas = await openApp(t, { server, name: 'Jonas' });
  await jonas.until(({ connected }) => connected);
  await app.until(({ connected, bridgeReady }) => connected && bridgeReady);
  const browser = await dial({ port, token: (await app.call('pairing-code')).code });
  const requestId = 'open';
  let revision = 0;
  const turn = () => {
    browser.report([SHOES], { focus: { id: 1, revision: ++revision, at: Date.now(), windowActive: true } });
    return app.until(({ browserFollowTarget }) => browserFollowTarget);
  };
  const inFront = () => app.window.sent.findLast(({ channel }) => channel === 'show-pane')?.payload;
  for (const [what, act, follows, pane] of [
    [
      'a link to a Second Layer',
      () => app.call('open-link', `tivora://layer/${layerFor(SOCKS.url)?.id}`),
      false,
      'layer',
    ],
    ['somebody’s message', () => jonas.call('send-community-message', 'Ist jemand da?'), false, 'layer'],
    [
      'a chat, from the popup',
      () => browser.send({ type: 'open-target', requestId, url: SHOES.url, view: 'chat' }),
      false,
      'websites',
    ],
    [
      'a layer, from there',
      () => browser.send({ type: 'open-target', requestId, url: SHOES.url, view: 'layer' }),
      true,
      'layer',
    ],
  ] as const) {
    await app.window.hide();
    await turn();
    await act();
    await until(() => app.window.visible);
    assert.deepEqual([(await app.state()).browserFollowTarget !== null, inFront()], [follows, pane], what);
  }
  // What somebody turns to in the window itself doesn't either.
  const { rooms, layerWindows } = await app.state();
  for (const [name, value] of [
    ['select-room', rooms[0]?.id],
    ['layer-tab', { key: layerWindows[0]?.key }],
    ['open-layer', { url: SOCKS.url }],
    ['workspace', { conversation: 'ab'.repeat(16) }],
  ] as const) {
    await turn();
    await app.call(name, value as never);
    assert.equal((await app.state()).browserFollowTarget, null, name);
  }
});

test('a website in the window that holds somebody’s words stays, unless it lies behind the panes anyway', async (t) => {
  const port = await freePort();
  const app = await openApp(t, { server: await openServer(t, 'shop.example'), args: [`--bridge-port=${port}`] });
  await app.until(({ bridgeReady }) => bridgeReady);
  const browser = await dial({ port, token: (await app.call('pairing-code')).code });
  await app.call('site-view', { action: 'open', url: SOCKS.url, cover: 'none' });
  const view = await until(() => app.window.views.at(-1));
  view.written = true;
  browser.report([SHOES], { focus: { id: 1, revision: 1, at: Date.now(), windowActive: true } });
  const key = await app.until(({ browserFollowTarget }) => browserFollowTarget?.key);
  for (const [cover, ok] of [
    ['none', false],
    ['left', false],
    ['both', true],
  ] as const) {
    await app.call('site-view', { action: 'layout', cover });
    assert.deepEqual(await app.call('follow-browser', { key }), { ok }, cover);
  }

  await app.call('site-view', { action: 'layout', cover: 'none' });
  browser.report([SHOES], { focus: { id: 1, revision: 2, at: Date.now(), windowActive: true } });
  const next = await app.until(({ browserFollowTarget }) => browserFollowTarget?.key);
  view.isWritten = async () => {
    await app.call('writing', 'websites');
    return false;
  };
  assert.deepEqual(await app.call('follow-browser', { key: next }), { ok: false }, 'somebody writes by now');
});

test('a browser that comes back after the machine’s sleep finds its chats, and what is unread there', async (t) => {
  const server = await openServer(t, 'shop.example');
  const port = await freePort();
  const app = await openApp(t, { server, args: [`--bridge-port=${port}`] });
  const jonas = await openApp(t, { server, name: 'Jonas' });
  await app.until(({ bridgeReady }) => bridgeReady);
  const { code: token } = await app.call('pairing-code');
  const pair = async () => {
    const browser = await dial({ port, token, clientId: 'a-browser-profile' });
    browser.report([SOCKS, SHOES]);
    await browser.next('presence-policy');
    return browser;
  };
  const browser = await pair();
  const room = roomFor(SHOES.url)?.id ?? '';
  const unread = ({ rooms }: AppState) => rooms.find(({ id }) => id === room)?.unread;
  await jonas.call('add-page', SHOES.url);
  await jonas.until(({ rooms }) => rooms.some(({ id, count }) => id === room && count === 2));
  await jonas.call('send-message', { text: 'Passen die?', room });
  await app.until((state) => unread(state) === 1);

  // While the machine slept, nothing came.
  browser.socket.close(GAVE_UP);
  await browser.closed;
  const back = await pair();
  assert.equal(unread(await app.state()), 1);
  await back.close();
  await app.until(({ pluginConnected }) => !pluginConnected);
});

test('whoever hides on a page stays hidden in its open Second Layer, also with the browser gone, until they open it anew', async (t) => {
  const server = await openServer(t, 'shop.example');
  const port = await freePort();
  const args = [`--bridge-port=${port}`];
  const app = await openApp(t, { server, args });
  const connect = async ({ until, call }: typeof app) => {
    await until(({ bridgeReady }) => bridgeReady);
    const browser = await dial({ port, token: (await call('pairing-code')).code });
    browser.report([SHOES]);
    await until(({ browsers }) => browsers.some(({ name }) => name === 'Chromium'));
    return browser;
  };
  const hide = async ({ state, call }: typeof app, browser: Awaited<ReturnType<typeof connect>>) => {
    const browserId = (await state()).browsers.find(({ name }) => name === 'Chromium')?.id;
    const hidden = call('tab-visibility', { browserId, tabId: 1, visible: false });
    browser.send({ type: 'control-result', requestId: (await browser.next('tab-visibility')).requestId, ok: true });
    await hidden;
  };
  const browser = await connect(app);
  await app.call('open-page', { url: SHOES.url });
  const read = ({ call }: typeof app, url: string) =>
    call('layer-surface', { action: 'layer-request', value: { action: 'open', url } });
  await read(app, SHOES.url);
  /** Nobody is in a page's chat without being counted there. */
  const isSeen = ({ embeddedLayer }: AppState) => embeddedLayer.chat?.connected === true;
  await app.until(isSeen);

  await hide(app, browser);
  assert.equal(isSeen(await app.state()), false);
  await browser.close();
  await app.until(({ pluginConnected }) => !pluginConnected);
  assert.equal(isSeen(await app.state()), false, 'no browser shows the page');

  await app.quit();
  const next = await openApp(t, { server, dataDir: app.dataDir, args });
  await next.until(({ connected }) => connected);
  await read(next, SHOES.url);
  const { embeddedLayer, rooms } = await next.state();
  assert.deepEqual([embeddedLayer.active, embeddedLayer.chat?.connected], [true, false], 'after the next start');
  assert.ok(!rooms.some(({ url }) => url === SHOES.url));
  // Opening the chat alone shows them, too: nobody is there for some and hidden from others.
  await next.call('open-page', { url: SHOES.url, mode: 'chat' });
  await next.until(isSeen);

  // Neither does a pause forget who has hidden during it, even while another Second Layer stands in front.
  const another = await connect(next);
  const { key } = (await next.state()).layerWindows.find(({ url }) => url === SHOES.url) ?? {};
  await next.call('open-page', { url: SOCKS.url, mode: 'layer' });
  await read(next, SOCKS.url);
  await next.call('toggle-pause', true);
  await hide(next, another);
  await another.close();
  await next.until(({ pluginConnected }) => !pluginConnected);
  await next.call('toggle-pause', false);
  await next.call('layer-tab', { key });
  await read(next, SHOES.url);
  const resumed = await next.state();
  assert.deepEqual([isSeen(resumed), resumed.rooms.some(({ url }) => url === SHOES.url)], [false, false]);
});

test('one part of a board stands alone each time that somebody comes for it, and not whenever its tab does', async (t) => {
  const port = await freePort();
  const app = await openApp(t, { server: await openServer(t, 'shop.example'), args: [`--bridge-port=${port}`] });
  await app.until(({ bridgeReady }) => bridgeReady);
  const browser = await dial({ port, token: (await app.call('pairing-code')).code });
  browser.report([SHOES]);
  await app.until(({ rooms }) => rooms.length > 0);
  const toReviews = (before?: number) => {
    browser.send({ type: 'open-target', requestId: 'open', url: SHOES.url, view: 'layer', section: 'reviews' });
    return app.until(({ layerWish }) => (layerWish?.number !== before && layerWish) || undefined);
  };
  const { number, section } = await toReviews();
  assert.equal(section, 'reviews');
  assert.equal((await app.state()).workspace.layerTarget?.section, undefined);
  assert.equal((await toReviews(number)).section, 'reviews');
});

test('a browser comes, is hidden, followed, sleeps and wakes', async (t) => {
  const server = await openServer(t, 'shop.example');
  const port = await freePort();
  const app = await startApp({ dataDir: temporary(), mapping: server.mapping, args: [`--bridge-port=${port}`] });
  t.after(app.quit);
  const { page } = app;
  await page.setViewportSize({ width: 1440, height: 900 });
  const call = (name: RequestName, value?: unknown) => callFrom(page, name, value);
  const state = () => stateOf(page);
  const rooms = async () =>
    (await state()).rooms.filter(({ scope, sources }) => scope === 'page' && sources.includes('Chromium'));
  const group = async () => (await state()).browsers.find(({ name }) => name === 'Chromium');

  await until(async () => (await state()).bridgeReady);
  const { code } = (await call('pairing-code')) as { code: string };
  const pair = () => dial({ port, token: code, clientId: 'a-browser-profile' });
  let browser = await pair();
  browser.report([SHOES, SOCKS, MAIL]);
  const [shoes] = await until(async () => (await rooms()).length === 3 && rooms());
  assert.equal(shoes?.title, 'Wanderschuhe');
  await page.waitForSelector('[data-tab="1"] >> text=Wanderschuhe');
  assert.deepEqual((await browser.next('presence-policy')).allowed, [1, 2]);
  await picture(page, 'browser-tabs', ['narrow', 'medium', 'wide']);
  await accessible(page);

  // Hidden in the app: the browser learns of it, and the room is gone.
  await page.hover('[data-tab="2"]');
  await page.click('[data-tab="2"] [aria-label^="Unsichtbar machen"]');
  const { tabId, visible, requestId } = await browser.next('tab-visibility');
  assert.deepEqual([tabId, visible], [2, false]);
  browser.send({ type: 'control-result', requestId, ok: true });
  browser.report([SHOES, { ...SOCKS, visible: false }, MAIL]);
  await page.waitForSelector('[data-tab="2"] [aria-label^="Sichtbar machen"]:enabled');
  await until(async () => (await rooms()).length === 2);

  // The user turns to a tab, and the app goes along.
  browser.report([SHOES, { ...SOCKS, visible: false }, MAIL], {
    focus: { id: 1, revision: 1, at: Date.now(), windowActive: true },
  });
  await until(async () => (await state()).workspace.slots?.join() === 'layer,websites');
  await until(async () => (await state()).selectedPage === shoes?.id);
  await picture(page, 'browser-followed');

  // The connection breaks in the machine's sleep. Afterwards the browser is there again, and what was hidden still is.
  await app.sleep(async () => {
    browser.socket.terminate();
    const again = pair();
    await new Promise((done) => setTimeout(done, 500));
    void again.then((next) => {
      browser = next;
      next.report([SHOES, SOCKS]);
    });
  });
  await until(async () => (await group())?.count === 2);
  assert.deepEqual(
    (await group())?.tabs.map((tab) => tab.visible),
    [true, false],
  );

  // As many tabs as a browser may report stand there at once. A few tell how quick this machine is at the moment: it may
  // change its mind between the two, but not a dozen times.
  const times: Record<number, number[]> = { 5: [], 500: [] };
  const quickest = (count: number) => Math.min(...(times[count] ?? []));
  const isQuick = () => quickest(500) < Math.max(600, 25 * quickest(5));
  for (let topic = 0; topic < 12 && !isQuick(); topic++) {
    for (const count of [5, 500]) {
      const url = (id: number) => `https://shop.example/${topic}/${id}`;
      const many = Array.from({ length: count }, (_, id) => ({ id, url: url(id), title: `Schuhe ${topic} ${id}` }));
      const drawn = page.waitForSelector(`#rooms [data-tab="${count - 1}"]`, { state: 'attached' });
      const started = performance.now();
      browser.report(many);
      await drawn;
      times[count]?.push(Math.round(performance.now() - started));
      assert.equal((await rooms()).length, count);
      browser.report([SHOES]);
      await page.waitForSelector(`[data-tab="${count - 1}"]`, { state: 'detached' });
      // Reports that follow each other closely wait a little, on purpose.
      await page.waitForTimeout(400);
    }
  }
  t.diagnostic(`5 tabs stood in the sidebar after ${quickest(5)} ms, 500 after ${quickest(500)} ms`);
  assert.ok(isQuick());
});
