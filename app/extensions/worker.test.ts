import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setImmediate as turn } from 'node:timers/promises';
import { FIREFOX } from '../desktop/browsers/native-host.ts';
import { ADDRESS_CASES } from '../shared/address-cases.ts';
import type { BrowserApi, BrowserTab, Changes } from './browser-api.ts';
import { FIREFOX_ID } from './manifest.ts';
import { createProtocol } from './protocol.ts';
import { canonicalize, classifyURL, layerFor, parseTarget, shareTarget } from './site-keys.ts';
import { createWorker } from './worker.ts';

type Stored = Record<string, unknown>;
type Message = Readonly<Record<string, unknown>>;
const TOKEN = 'ab12'.repeat(8);
const PAIRED = { grantSetupComplete: true, pairingToken: TOKEN };

const signal = () => {
  const listeners: ((...told: never[]) => unknown)[] = [];
  return {
    addListener: (listener: (...told: never[]) => unknown) => void listeners.push(listener),
    tell: (...told: unknown[]) => listeners.map((listener) => listener(...(told as never[]))),
  };
};

class Socket extends EventTarget {
  readyState: number = WebSocket.CONNECTING;
  readonly sent: Message[] = [];
  closedWith: number | undefined;
  send(text: string) {
    assert.ok(Buffer.byteLength(text) <= 2 * 1024 * 1024, 'the app ends a connection that sends more at once');
    this.sent.push(JSON.parse(text));
  }
  close(code?: number) {
    assert.ok(code === undefined || (code >= 3000 && code < 5000), 'browsers refuse other codes to scripts');
    this.closedWith = code ?? 1005;
    this.readyState = WebSocket.CLOSING;
  }
  hear(message: object) {
    this.dispatchEvent(new MessageEvent('message', { data: JSON.stringify(message) }));
  }
  end(code: number) {
    this.readyState = WebSocket.CLOSED;
    this.dispatchEvent(Object.assign(new Event('close'), { code }));
  }
}

/** A browser with its storage; `start` runs the worker from the top, as the browser does after it stopped it. */
function browser(stored: Stored, { firefox = false, tabs = [] as BrowserTab[] } = {}) {
  let now = 1_000_000;
  let timers: { at: number; every?: number; run: () => void }[] = [];
  const sockets: Socket[] = [];
  const fresh = () => ({
    message: signal(),
    installed: signal(),
    startup: signal(),
    changed: signal(),
    alarm: signal(),
    created: signal(),
    updated: signal(),
    removed: signal(),
    activated: signal(),
    replaced: signal(),
    focus: signal(),
    window: signal(),
  });
  let events = fresh();
  let native: unknown;
  const api = () =>
    ({
      runtime: {
        id: 'me',
        getManifest: () => ({ version: '0.38.16', ...(firefox ? { browser_specific_settings: {} } : {}) }),
        getURL: (path: string) => `chrome-extension://me/${path}`,
        getPlatformInfo: async () => ({}),
        sendNativeMessage: async () => native ?? Promise.reject(new Error('No host')),
        onMessage: events.message,
        onInstalled: events.installed,
        onStartup: events.startup,
      },
      storage: {
        local: {
          get: async (keys: readonly string[]) => Object.fromEntries(keys.map((key) => [key, stored[key]])),
          async set(values: Stored) {
            const changes: Changes = Object.fromEntries(
              Object.entries(values)
                .filter(([key, value]) => stored[key] !== value)
                .map(([key, newValue]) => [key, { newValue }]),
            );
            Object.assign(stored, values);
            events.changed.tell(changes, 'local');
          },
        },
        onChanged: events.changed,
      },
      alarms: { create() {}, onAlarm: events.alarm },
      tabs: {
        query: async () => tabs,
        get: async (id: number) => tabs.find((tab) => tab.id === id) ?? Promise.reject(new Error('No tab')),
        create: async () => ({}),
        onCreated: events.created,
        onUpdated: events.updated,
        onRemoved: events.removed,
        onActivated: events.activated,
        onReplaced: events.replaced,
      },
      windows: {
        getLastFocused: async () => ({ id: 1, focused: true }),
        onFocusChanged: events.focus,
        onRemoved: events.window,
      },
      action: { setBadgeText: async () => {}, setBadgeBackgroundColor: async () => {}, setTitle: async () => {} },
      i18n: { getUILanguage: () => 'de-AT', getMessage: () => '' },
    }) as unknown as BrowserApi;

  const later = (milliseconds: number, run: () => void, every?: number) => {
    const timer = { at: now + milliseconds, run, ...(every ? { every } : {}) };
    timers.push(timer);
    return () => {
      timers = timers.filter((other) => other !== timer);
    };
  };
  const settle = async () => {
    for (let turns = 0; turns < 10; turns++) await turn();
  };
  const it = {
    stored,
    sockets,
    get events() {
      return events;
    },
    settle,
    pairAs(reply: unknown) {
      native = reply;
    },
    async start() {
      events = fresh();
      timers = [];
      const worker = createWorker(api(), 'ws://app', {
        now: () => now,
        after: (milliseconds, run) => later(milliseconds, run),
        every: (milliseconds, run) => later(milliseconds, run, milliseconds),
        open() {
          const socket = new Socket();
          sockets.push(socket);
          return socket as unknown as WebSocket;
        },
      });
      await settle();
      return worker;
    },
    async pass(milliseconds: number) {
      for (const end = now + milliseconds; ; ) {
        const next = timers.filter(({ at }) => at <= end).sort((a, b) => a.at - b.at)[0];
        now = next?.at ?? end;
        if (!next) return;
        if (next.every) next.at += next.every;
        else timers = timers.filter((other) => other !== next);
        next.run();
        await settle();
      }
    },
    async connect() {
      const socket = sockets.at(-1) ?? assert.fail('no socket');
      socket.readyState = WebSocket.OPEN;
      socket.dispatchEvent(new Event('open'));
      socket.hear({ type: 'ready' });
      await settle();
      return socket;
    },
  };
  return it;
}

const tab = (id: number, url: string, more: Partial<BrowserTab> = {}): BrowserTab => ({
  id,
  url,
  title: `Tab ${id}`,
  windowId: 1,
  active: false,
  incognito: false,
  ...more,
});
const lastTabs = (socket: Socket) =>
  socket.sent.findLast(({ type }) => type === 'tabs') as { tabs: BrowserTab[]; allTabs: BrowserTab[]; focus: unknown };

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
      it.events.alarm.tell();
      await it.settle();
      assert.equal(it.sockets.length, length);
      await it.pass(1);
      assert.equal(it.sockets.length, length + 1);
    }
    it.sockets.at(-1)?.end(1006);
    const { length } = it.sockets;
    resume();
    await it.settle();
    assert.equal(it.sockets.length, length + 1);
    await it.connect();
    assert.equal(it.stored.status, 'connected');
  }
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

test('a title that never rests doesn’t make the app end the connection', async () => {
  const it = browser({ ...PAIRED }, { tabs: [tab(1, 'https://shop.example/')] });
  await it.start();
  const { sent } = await it.connect();
  const before = sent.length;
  for (let time = 0; time < 30_000; time += 50) {
    it.events.updated.tell(1, { title: `${time}` });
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

test('the first 500 tabs are sent, and fewer when their addresses are too long for one message', async () => {
  for (const [length, least, most] of [
    [1, 500, 500],
    [1000, 100, 200],
  ] as const) {
    const tabs = Array.from({ length: 600 }, (_, id) =>
      tab(id, `https://shop.example/${'schuhe/'.repeat(length)}${id}`),
    );
    const it = browser({ ...PAIRED }, { tabs });
    await it.start();
    const sent = lastTabs(await it.connect()).allTabs;
    assert.ok(sent.length >= least && sent.length <= most, `${sent.length}`);
    assert.deepEqual(
      sent.map(({ id }) => id),
      tabs.slice(0, sent.length).map(({ id }) => id),
    );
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

test('addresses are judged as in the app, more strictly where the app is kind', () => {
  for (const { raw, reason, url, page } of ADDRESS_CASES) {
    const found = classifyURL(raw);
    assert.deepEqual([found.reason, found.url], [reason, url], raw);
    if (page !== undefined) assert.equal(canonicalize(raw), reason === 'public' ? page : null, raw);
  }
  assert.equal(layerFor('https://www.paypal.com/'), null);
});

test('of the links into the app it takes layers and conversations, on the web only the maker’s', () => {
  const id = 'ab12'.repeat(8);
  const target = { type: 'messages', id, item: id };
  const link = `https://www.ostrilo.example/open.html#messages=${id}&item=${id}`;
  assert.equal(shareTarget(target), link);
  assert.throws(() => shareTarget({ type: 'messages', id: 'short' }), { message: 'Ungültiger Link.' });
  for (const [raw, found] of [
    [link, target],
    [link.replace('www.', ''), target],
    [`tivora://messages/${id}?item=${id}`, target],
    [link.replace('www.ostrilo', 'tivora'), null],
    [`tivora://share/user?id=${id}`, null],
    [`https://www.ostrilo.example/public-share.php?type=user&id=${id}`, null],
    [`https://www.ostrilo.example/app/#share=user&id=${id}`, null],
  ] as const) {
    assert.deepEqual(parseTarget(raw), found, raw);
  }
});

test('the app admits this extension in Firefox', () => {
  assert.equal(FIREFOX, FIREFOX_ID);
});

test('only the web app’s own pages are official', () => {
  const { officialURL } = createProtocol();
  const release = 'app/r/1.2.3/desktop/ui/index.html';
  for (const [path, official] of [
    ['app/', true],
    ['app/index.html?a#b', true],
    [release, true],
    [`app/preview/work-0123-r7/${release}`, true],
    ['app', false],
    ['app/index.htm', false],
    ['app/r/1.2/desktop/ui/index.html', false],
    [`app/preview/work-01234-r7/${release}`, false],
  ] as const) {
    assert.equal(officialURL(`https://tivora.example/${path}`), official, path);
  }
  for (const other of [
    'http://tivora.example/app/',
    'https://tivora.example:8443/app/',
    'https://me@tivora.example/app/',
    'app',
  ]) {
    assert.equal(officialURL(other), false, other);
  }
});
