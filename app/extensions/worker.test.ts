import assert from 'node:assert/strict';
import { test } from 'node:test';
import { browser, lastTabs, PAIRED, tab } from '../../tests/extension-worker.ts';
import type { BrowserTab } from './browser-api.ts';
import { createProtocol } from './protocol.ts';

test('after each failure it waits longer; an alarm keeps to that, a network that is back does not', async () => {
  for (const [firefox, delays] of [
    [false, [5, 10, 20, 40, 60, 60]],
    [true, [5, 5, 5]],
  ] as const) {
    const it = browser(PAIRED, { firefox });
    const { resume } = await it.start();
    for (const delay of delays) {
      const { length } = it.sockets;
      it.sockets.at(-1)?.end(1006);
      await it.pass(delay * 1000 - 1);
      it.events.alarm.tell({ name: 'reconnect' });
      await it.settle();
      assert.equal(it.sockets.length, length);
      await it.pass(1);
      assert.equal(it.sockets.length, length + 1);
    }
    it.sockets.at(-1)?.end(1006);
    const { length } = it.sockets;
    await resume();
    assert.equal(it.sockets.length, length + 1);
    await it.connect();
    assert.equal(it.stored.status, 'connected');
  }
});

test('Firefox opens no socket in vain, since the next ones would have to wait', async () => {
  const it = browser({ ...PAIRED }, { firefox: true });
  it.isCutOff = true;
  await it.start();
  await it.pass(300_000);
  assert.deepEqual([it.sockets.length, it.stored.status], [0, 'offline']);
  it.isCutOff = false;
  await it.pass(5_000);
  await it.connect();
  assert.equal(it.stored.status, 'connected');
});

test('somebody who opens the popup waits for no delay, and isn’t told of the failures before', async () => {
  const it = browser({ ...PAIRED });
  await it.start();
  for (const delay of [5, 10, 20]) {
    it.sockets.at(-1)?.end(1006);
    await it.pass(delay * 1000);
  }
  it.sockets.at(-1)?.end(1006);
  await it.settle();
  assert.equal(it.stored.status, 'offline');
  const { length } = it.sockets;
  assert.deepEqual(await it.ask({ type: 'wake' }), { ok: true });
  assert.deepEqual([it.sockets.length, it.stored.status], [length + 1, 'connecting']);
});

test('a connection is given up when it is silent or speaks another protocol', async () => {
  for (const [version, fits] of [
    [undefined, true],
    [1, true],
    [2, true],
    [null, false],
    ['2', false],
    [3, false],
    [0, false],
  ] as const) {
    assert.equal(createProtocol().compatible(version), fits);
  }
  const it = browser({ ...PAIRED });
  await it.start();
  const first = await it.connect();
  await it.pass(46_000);
  assert.equal(first.closedWith, undefined);
  await it.pass(15_000);
  assert.deepEqual([first.closedWith, it.stored.status], [4000, 'offline']);

  await it.pass(5_000);
  const second = await it.connect();
  second.hear({ type: 'pong', protocolVersion: 3 });
  await it.settle();
  assert.deepEqual([second.closedWith, it.stored.status], [3002, 'protocol-mismatch']);
});

test('a pause takes the tabs back at once, and a refused token is asked for again', async () => {
  const it = browser({ ...PAIRED });
  await it.start();
  const socket = await it.connect();
  it.stored.enabled = false;
  it.events.changed.tell({ enabled: { newValue: false } }, 'local');
  await it.settle();
  assert.deepEqual(lastTabs(socket).tabs, []);
  assert.deepEqual([socket.closedWith, it.stored.status], [1005, 'paused']);

  it.stored.enabled = true;
  it.events.changed.tell({ enabled: { newValue: true } }, 'local');
  await it.settle();
  it.pairAs({ ok: true, token: 'cd34'.repeat(8) });
  it.sockets.at(-1)?.end(1008);
  await it.settle();
  assert.equal(it.stored.status, 'bad-token');
  await it.pass(5_000);
  const fresh = await it.connect();
  assert.equal(fresh.sent[0]?.token, 'cd34'.repeat(8));
});

test('a browser that came up before the app is coupled with it, also where the clock was ahead by then', async () => {
  const it = browser({ ...PAIRED, pairingToken: undefined });
  await it.start();
  assert.equal(it.stored.status, 'unpaired');
  it.setClock(-500_000);
  it.pairAs({ ok: true, token: 'cd34'.repeat(8) });
  await it.pass(40_000);
  assert.equal((await it.connect()).sent[0]?.token, 'cd34'.repeat(8));
});

test('whoever connects in the popup looks at the page below it, and later maybe at the app', async () => {
  const it = browser({ ...PAIRED }, { tabs: [tab(1, 'https://shop.example/', { active: true })] });
  await it.start();
  for (const [place, first, later] of [
    ['window', true, true],
    ['popup', true, false],
    ['elsewhere', false, false],
  ] as const) {
    it.place = place;
    const socket = await it.connect();
    assert.equal(lastTabs(socket).focus !== null, first, place);
    it.events.focus.tell();
    await it.pass(300);
    assert.equal(lastTabs(socket).focus !== null, later, place);
    socket.end(1006);
    await it.pass(5_000);
  }
});

test('a tab stays hidden when the browser replaces it while the worker sleeps', async () => {
  const tabs = [tab(8, 'https://shop.example/a'), tab(9, 'https://mail.google.com/mail/u/0/', { active: true })];
  const it = browser({ ...PAIRED, hiddenTabIds: [7], status: 'connected', tabCount: 3 }, { tabs });
  const started = it.start();
  it.events.replaced.tell(8, 7);
  await started;
  const socket = await it.connect();
  assert.deepEqual(it.stored.hiddenTabIds, [8]);
  const { tabs: shown, allTabs, focus } = lastTabs(socket);
  assert.deepEqual([shown.length, allTabs.length, focus], [0, 2, null]);
  // At a private page, the app would show their user at the home of its site.
  tabs[0] = tab(8, 'https://shop.example/konto?token=geheim');
  it.events.updated.tell(8, { url: tabs[0].url }, tabs[0]);
  await it.pass(2000);
  assert.deepEqual(
    lastTabs(socket).allTabs.map(({ id }) => id),
    [9],
  );
  tabs[0] = tab(8, 'https://shop.example/a');
  it.events.updated.tell(8, { url: tabs[0].url }, tabs[0]);
  await it.pass(2000);

  for (const [requestId, tabId, ok] of [
    ['one', 8, true],
    ['two', 9, false],
    ['three', 7, false],
  ] as const) {
    socket.hear({ type: 'tab-visibility', requestId, tabId, visible: true });
    await it.settle();
    assert.deepEqual(
      socket.sent.findLast(({ type }) => type === 'control-result'),
      { type: 'control-result', requestId, ok },
    );
  }
  assert.deepEqual(
    lastTabs(socket).tabs.map(({ id }) => id),
    [8],
  );
});

test('the title of a private page doesn’t stay behind at a public one', async () => {
  const tabs: BrowserTab[] = [];
  const it = browser({ ...PAIRED }, { tabs });
  const shows = async (path: string, title: string) => {
    tabs[0] = tab(1, `https://shop.example/${path}`, { title });
    it.events.updated.tell(1, { url: tabs[0].url }, tabs[0]);
    await it.settle();
  };
  // The app isn’t there yet, and the browser stops the worker in between.
  await it.start();
  await shows('konto', 'Konto von Max');
  await it.start();
  await shows('katalog', 'Konto von Max');
  const socket = await it.connect();
  // The browser put the tab to rest, and calls it by another id since.
  tabs[0] = tab(2, 'https://shop.example/katalog', { title: 'Konto von Max' });
  it.events.replaced.tell(2, 1);
  await it.pass(300);
  assert.equal(lastTabs(socket).tabs[0]?.title, 'shop.example');
  it.events.replaced.tell(1, 2);
  for (const [path, title, told] of [
    ['katalog', 'Konto von Max', 'shop.example'],
    ['katalog', 'Katalog', 'Katalog'],
    ['schuhe', 'Schuhe', 'Schuhe'],
  ] as const) {
    await shows(path, title);
    await it.pass(300);
    assert.deepEqual(
      lastTabs(socket).tabs.map((tab) => tab.title),
      [told],
    );
  }
  // The list of tabs shows the new page already, and the news of the title is still on its way.
  await shows('konto', 'Schuhe');
  tabs[0] = tab(1, 'https://shop.example/katalog', { title: 'Konto von Max' });
  it.events.activated.tell();
  await it.pass(300);
  it.events.updated.tell(1, { title: 'Konto von Max' }, { ...tabs[0], url: 'https://shop.example/konto' });
  it.events.updated.tell(1, { url: tabs[0].url }, tabs[0]);
  await it.pass(300);
  assert.equal(lastTabs(socket).tabs[0]?.title, 'shop.example');
  await shows('konto', 'Konto von Max');
  tabs[0] = tab(1, 'https://shop.example/katalog', { title: 'Katalog' });
  it.events.activated.tell();
  await it.pass(300);
  it.events.updated.tell(1, { url: tabs[0].url }, tabs[0]);
  await it.pass(300);
  assert.equal(lastTabs(socket).tabs[0]?.title, 'Katalog');
  // The title changes while the list of tabs is on its way, which still has the one before.
  for (const [path, before, title] of [
    ['konto', 'Seite', 'Konto von Max'],
    ['katalog', 'Konto von Max', 'Katalog'],
  ] as const) {
    await shows(path, before);
    it.onceListed(() => {
      tabs[0] = tab(1, `https://shop.example/${path}`, { title });
      it.events.updated.tell(1, { title }, tabs[0]);
    });
    await it.pass(250);
  }
  assert.doesNotMatch(JSON.stringify([socket.sent, it.stored]), /Max/);
});

test('a title that never rests doesn’t make the app end the connection', async () => {
  const it = browser({ ...PAIRED }, { tabs: [tab(1, 'https://shop.example/')] });
  await it.start();
  const { sent } = await it.connect();
  const before = sent.length;
  for (let time = 0; time < 30_000; time += 50) {
    it.events.updated.tell(1, { title: `${time}` }, tab(1, 'https://shop.example/', { title: `${time}` }));
    await it.pass(50);
  }
  const perSecond = (sent.length - before) / 30;
  assert.ok(perSecond > 2 && perSecond < 5, `${perSecond} messages a second`);
});

test('another language doesn’t bring back a connection that has just ended', async () => {
  const it = browser({ ...PAIRED });
  await it.start();
  await it.connect();
  it.events.changed.tell({ uiLanguage: { newValue: 'fr' } }, 'local');
  it.sockets.at(-1)?.end(1006);
  await it.settle();
  assert.equal(it.stored.status, 'offline');
});

test('the first 500 tabs are sent and the one in front, fewer when they are too long for one message', async () => {
  for (const [length, least, most, front] of [
    [1, 500, 500, 3],
    [1, 500, 500, 599],
    [1000, 100, 200, 599],
  ] as const) {
    const tabs = Array.from({ length: 600 }, (_, id) =>
      tab(id, `https://shop.example/${'schuhe/'.repeat(length)}${id}`, { active: id === front }),
    );
    const it = browser({ ...PAIRED }, { tabs });
    await it.start();
    const sent = lastTabs(await it.connect()).allTabs;
    assert.ok(sent.length >= least && sent.length <= most, `${sent.length}`);
    assert.deepEqual(
      sent.map(({ id }) => id),
      [...(front < 500 ? [] : [front]), ...tabs.keys()].slice(0, sent.length),
    );
  }
});

test('the guide opens upon installation, but only where it can be reached', async () => {
  for (const isCutOff of [true, false]) {
    const it = browser({});
    it.isCutOff = isCutOff;
    await it.start();
    it.events.installed.tell({ reason: 'install' });
    await it.settle();
    assert.equal(it.opened.length, isCutOff ? 0 : 1);
  }
});

test('only updates from versions without a first choice go on sharing', async () => {
  for (const [previousVersion, shares] of [
    ['0.37.2', true],
    ['0.38.14', true],
    ['0.38.15', undefined],
    ['0.39.0', undefined],
  ] as const) {
    const it = browser({});
    await it.start();
    assert.equal(it.stored.status, 'paused');
    it.events.installed.tell({ reason: 'update', previousVersion });
    await it.settle();
    assert.equal(it.stored.grantSetupComplete, shares, previousVersion);
  }
});
