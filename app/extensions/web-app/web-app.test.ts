import assert from 'node:assert/strict';
import { test } from 'node:test';
import { browser, PAIRED, tab } from '../../../tests/extension-worker.ts';
import type { HubBrowser } from '../../shared/browsers/extension-messages.ts';

const APP = tab(5, 'https://tivora.example/app/');
const SHOES = tab(1, 'https://shop.example/schuhe', { active: true });
const CHALLENGE = 'ab'.repeat(32);

type Browser = ReturnType<typeof browser>;
const pushesOf = ({ pushed }: Browser, type: string) =>
  pushed.filter(([, push]) => push.type === type).map(([, push]) => push);

test('a page of the web app gets this browser’s tabs and the others, also without the app', async () => {
  const tabs = [SHOES, tab(2, 'https://shop.example/socken'), tab(3, 'https://shop.example/konto'), APP];
  const it = browser({ ...PAIRED, hiddenTabIds: [2] }, { tabs });
  await it.start();
  await it.askAs(5, { action: 'hello' });
  await it.pass(1000);
  const [first] = pushesOf(it, 'tabs') as unknown as { tabs: { id: number }[]; focus: unknown }[];
  assert.deepEqual(
    first?.tabs.map(({ id }) => id),
    [1, 3, 5],
  );
  assert.ok(first?.focus);

  const socket = await it.connect();
  const hubs = () =>
    socket.sent.filter(({ type }) => type === 'web-hub').map(({ enabled, refresh }) => [enabled, refresh]);
  assert.deepEqual(hubs(), [[true, undefined]]);
  await it.askAs(5, { action: 'hello' });
  assert.deepEqual(hubs().at(-1), [true, undefined], 'only a first hello asks the others for news');
  const other = {
    clientId: 'x'.repeat(100),
    name: '',
    tabs: [
      { id: 9, url: SHOES.url },
      { id: 8, url: 'about:blank' },
    ],
  };
  socket.hear({
    type: 'browser-hub',
    browsers: [{ ...other, focus: { id: 8, revision: 1 } }, null, ...Array(30).fill(other)],
  });
  await it.settle();
  const [mine] = (pushesOf(it, 'hub').at(-1)?.browsers ?? []) as HubBrowser[];
  assert.deepEqual([mine?.clientId.length, mine?.name, mine?.tabs.length, mine?.focus], [80, 'Browser', 1, null]);
  socket.end(1006);
  await it.settle();
  assert.deepEqual(pushesOf(it, 'hub').at(-1)?.browsers, []);

  Object.assign(it.stored, { webEnabled: false });
  it.events.changed.tell({ webEnabled: { newValue: false } }, 'local');
  await it.settle();
  assert.equal(pushesOf(it, 'disconnected').length, 1);
  const { length } = it.pushed;
  it.events.activated.tell();
  await it.pass(60_000);
  assert.equal(it.pushed.length, length);
  assert.deepEqual(await it.askAs(5, { action: 'hello' }), { available: false });
});

test('the web app reads no title that a private page left behind, also where the app may not connect', async () => {
  const tabs = [tab(1, 'https://shop.example/konto', { title: 'Konto von Max' }), APP];
  const it = browser({ ...PAIRED, nativeEnabled: false }, { tabs });
  await it.start();
  tabs[0] = tab(1, 'https://shop.example/katalog', { title: 'Konto von Max' });
  it.events.updated.tell(1, { url: tabs[0].url }, tabs[0]);
  await it.askAs(5, { action: 'hello' });
  await it.pass(1000);
  const [seen] = pushesOf(it, 'tabs') as unknown as { tabs: { title: string }[] }[];
  assert.equal(seen?.tabs[0]?.title, 'shop.example');
});

test('a frozen page of the web app holds nobody up who hides', async () => {
  const it = browser(
    { ...PAIRED, activityEnabled: true },
    { tabs: [SHOES, tab(2, 'https://shop.example/socken'), APP] },
  );
  await it.start();
  await it.askAs(5, { action: 'hello' });
  await it.pass(1000);
  it.frozen.add(5);
  for (const tabId of [1, 2]) void it.ask({ type: 'visibility', tabId, visible: false });
  await it.pass(1000);
  assert.deepEqual(it.stored.hiddenTabIds, [1, 2]);

  void it.ask({ type: 'visibility', tabId: 1, visible: true });
  await it.pass(1000);
  assert.notDeepEqual(it.asked.at(-1)?.pages, []);
  Object.assign(it.stored, { enabled: false });
  it.events.changed.tell({ enabled: { newValue: false } }, 'local');
  await it.settle();
  assert.deepEqual(it.asked.at(-1)?.pages, [], 'the server forgets this browser at once');
});

test('only the web app itself is answered, and only once it said hello', async () => {
  const it = browser({ ...PAIRED }, { tabs: [SHOES, APP, tab(6, 'https://tivora.example/app/', { incognito: true })] });
  await it.start();
  const socket = await it.connect();
  const hello = { action: 'hello' };
  for (const stranger of [
    { url: 'https://tivora.example/' },
    { url: 'https://tivora.example.evil.example/app/' },
    { url: 'http://tivora.example/app/' },
    { frameId: 3 },
    { tab: undefined },
    { tab: tab(6, 'https://tivora.example/app/', { incognito: true }) },
  ]) {
    assert.equal(await it.askAs(5, hello, stranger), undefined, JSON.stringify(stranger));
  }
  assert.equal(await it.askAs(5, hello, { id: 'another extension' }), 'nobody');
  for (const type of ['pair', 'site-activity', 'visibility']) {
    assert.equal(await it.askAs(5, { type, tabId: 1, visible: false }), 'nobody', type);
  }
  assert.equal(await it.askAs(5, { action: 'visibility', tabId: 1, visible: false }), undefined);
  assert.equal(await it.askAs(5, { action: 'account-login', challenge: CHALLENGE }), undefined);
  const wrong = (await it.askAs(5, { ...hello, protocolVersion: 3 })) as Record<string, unknown>;
  assert.deepEqual([wrong.errorCode, wrong.available], ['unsupported-protocol', false]);

  const { available, clientId } = (await it.askAs(5, hello)) as Record<string, unknown>;
  assert.equal(available, true);
  assert.deepEqual(
    socket.sent.findLast(({ type }) => type === 'web-hub'),
    { type: 'web-hub', enabled: true, refresh: true },
  );
  assert.deepEqual(await it.askAs(5, { action: 'visibility', clientId, tabId: 1, visible: false }), { ok: true });
  assert.deepEqual(it.stored.hiddenTabIds, [1]);

  /** Asks, and lets the app answer. */
  const throughApp = async (request: object, reply: object) => {
    const asked = it.askAs(5, request);
    await it.settle();
    const sent = socket.sent.findLast(({ requestId }) => requestId);
    socket.hear({ ...reply, requestId: sent?.requestId });
    return [sent?.type, await asked];
  };
  const ticket = 'cd'.repeat(32);
  assert.deepEqual(
    await throughApp({ action: 'account-login', challenge: CHALLENGE }, { type: 'web-login-result', ok: true, ticket }),
    ['web-login', { ok: true, ticket }],
  );
  const elsewhere = { action: 'visibility', clientId: 'another-browser', tabId: 7, visible: false };
  assert.deepEqual(await throughApp(elsewhere, { type: 'web-control-result', ok: true }), [
    'web-control',
    { ok: true },
  ]);
  for (const challenge of [CHALLENGE.slice(1), CHALLENGE.toUpperCase()]) {
    assert.equal(await it.askAs(5, { action: 'account-login', challenge }), undefined);
  }
  const unanswered = it.askAs(5, { action: 'account-login', challenge: CHALLENGE });
  await it.pass(10_000);
  assert.deepEqual(await unanswered, { ok: false });
});

test('a page that asks without end doesn’t make the app end the connection', async () => {
  const it = browser({ ...PAIRED }, { tabs: [SHOES, APP] });
  await it.start();
  const socket = await it.connect();
  await it.askAs(5, { action: 'hello' });
  await it.pass(10_000);
  const before = socket.sent.length;
  for (let count = 0; count < 200; count++) void it.askAs(5, { action: 'plugin-update', clientId: 'another-browser' });
  await it.settle();
  assert.ok(socket.sent.length - before < 20, `${socket.sent.length - before} at once`);
  await it.pass(2000);
  assert.ok(socket.sent.length - before <= 30, `${socket.sent.length - before} in two seconds`);
});

test('a page opens in the app, or soon on the web', async () => {
  const it = browser({ ...PAIRED }, { tabs: [SHOES] });
  await it.start();
  const open = (section: string) => it.ask({ type: 'open-target', view: 'layer', section });
  const web = (section: string) =>
    `https://tivora.example/app/#url=${encodeURIComponent(SHOES.url ?? '')}&view=layer&section=${section}`;
  assert.deepEqual(await open('comments'), { ok: true, destination: 'web' });
  assert.equal(it.opened.at(-1), web(''));

  const socket = await it.connect();
  const { length } = it.opened;
  const asked = open('posts');
  await it.settle();
  const { type, requestId, ...target } = socket.sent.findLast(({ requestId }) => requestId) ?? {};
  assert.deepEqual(
    [type, target],
    ['open-target', { url: SHOES.url, title: 'Tab 1', view: 'layer', section: 'posts' }],
  );
  socket.hear({ type: 'open-target-result', requestId, ok: true });
  assert.deepEqual([await asked, it.opened.length], [{ ok: true, destination: 'app' }, length]);
  const unanswered = open('posts');
  await it.pass(1500);
  assert.deepEqual([await unanswered, it.opened.at(-1)], [{ ok: true, destination: 'web' }, web('posts')]);
  await it.ask({ type: 'visibility', tabId: 1, visible: false });
  assert.equal(((await open('posts')) as { errorCode: string }).errorCode, 'public-target-required');
});
