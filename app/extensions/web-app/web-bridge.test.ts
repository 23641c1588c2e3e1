import assert from 'node:assert/strict';
import { test } from 'node:test';
import { settled } from '../../../tests/waiting.ts';
import { createProtocol } from '../protocol.ts';
import { type PageApi, startBridge } from './web-bridge.ts';

type Fields = Record<string, unknown>;
const ORIGIN = 'https://tivora.example';
const [ONE, TWO] = ['1'.repeat(32), '2'.repeat(32)];

/** A page of the web app that exists only in memory, and the extension behind it. */
function openPage() {
  const page = Object.assign(new EventTarget(), {
    location: { origin: ORIGIN },
    posted: [] as Fields[],
    postMessage: (message: Fields) => void page.posted.push(message),
  });
  let now = 0;
  let timers: { at: number; run: () => void }[] = [];
  let listeners: ((message: unknown, sender: unknown, reply: (value: unknown) => void) => void)[] = [];
  const asked: Fields[] = [];
  const runtime = {
    id: 'me' as string | undefined,
    getManifest: () => ({ version: '0.38.16' }),
    async sendMessage(message: Fields) {
      asked.push(message);
      return it.reply(message);
    },
    onMessage: {
      addListener: (listener: (typeof listeners)[number]) => void listeners.push(listener),
      removeListener(listener: (typeof listeners)[number]) {
        listeners = listeners.filter((other) => other !== listener);
      },
    },
  };
  const it = {
    asked,
    runtime,
    reply: (_: Fields): unknown => ({ available: true, clientId: 'browser' }),
    start: () =>
      startBridge(page as unknown as Window, { runtime } as unknown as PageApi, createProtocol(), {
        now: () => now,
        after(milliseconds, run) {
          const timer = { at: now + milliseconds, run };
          timers.push(timer);
          return () => {
            timers = timers.filter((other) => other !== timer);
          };
        },
      }),
    /** Says something to the page. True when the page's other listeners hear it as well. */
    async say(message: Fields, more: object = {}) {
      let heard = false;
      const other = () => {
        heard = true;
      };
      page.addEventListener('message', other);
      const data = { source: 'tivora-web-v2', nonce: ONE, ...message };
      page.dispatchEvent(
        Object.assign(new Event('message', { cancelable: true }), { source: page, origin: ORIGIN, data }, more),
      );
      page.removeEventListener('message', other);
      await settled();
      return heard;
    },
    push(message: Fields) {
      let answer: unknown;
      for (const listener of listeners) listener(message, {}, (value) => (answer = value));
      return answer;
    },
    async pass(milliseconds: number) {
      now += milliseconds;
      const due = timers.filter(({ at }) => at <= now);
      timers = timers.filter((timer) => !due.includes(timer));
      for (const { run } of due) run();
      await settled();
    },
    /** What the page heard since the last time. */
    heard: () =>
      page.posted.splice(0).map(({ action, nonce, errorCode }) => [action, nonce, errorCode].filter(Boolean).join(' ')),
  };
  return it;
}

test('a page is answered after its hello, under its own nonce', async () => {
  const it = openPage();
  it.start();
  assert.deepEqual(it.heard(), ['bridge-ready']);
  await it.say({ action: 'visibility', tabId: 1 });
  assert.equal(it.push({ type: 'hub', browsers: [] }), '0.38.16');
  assert.deepEqual([it.asked.length, it.heard()], [0, []]);

  await it.say({ action: 'hello' });
  assert.deepEqual(it.heard(), [`available ${ONE}`]);
  await it.pass(100);
  await it.say({ action: 'hello', nonce: TWO });
  assert.deepEqual([it.asked.length, it.heard()], [1, []], 'too soon, but it has the page’s new nonce');
  it.push({ type: 'site-alert', key: 'layer' });
  await it.say({ action: 'visibility' });
  assert.deepEqual([it.asked.length, it.heard()], [1, [`site-alert ${TWO}`]]);

  it.reply = () => ({ ok: true, ticket: 'one' });
  await it.say({ action: 'account-login', nonce: TWO, requestId: 'mine', challenge: 'x' });
  assert.deepEqual(it.heard(), [`account-login-result ${TWO}`]);
  assert.equal(it.asked.at(-1)?.requestId, undefined);
  for (const [message, answer] of [
    [{ action: 'erase' }, `protocol-error ${ONE} invalid-request`],
    [{ action: 'hello', protocolVersion: 3 }, `protocol-error ${ONE} unsupported-protocol`],
  ] as const) {
    assert.equal(await it.say(message), false);
    assert.deepEqual(it.heard(), [answer]);
  }
});

test('what isn’t for the extension reaches the page’s other listeners', async () => {
  const it = openPage();
  it.start();
  for (const [message, more] of [
    [{ action: 'hello', nonce: 'A'.repeat(32) }, {}],
    [{ action: 'hello', nonce: '1'.repeat(31) }, {}],
    [{ action: 'hello', source: 'tivora-extension' }, {}],
    [{ action: 'hello' }, { origin: 'https://evil.example' }],
    [{ action: 'hello' }, { source: {} }],
  ] as const) {
    assert.equal(await it.say(message, more), true, JSON.stringify([message, more]));
  }
  assert.equal(await it.say({ action: 'hello' }), false);
  assert.equal(it.asked.length, 1);
});

test('a worker that keeps silent is asked three more times, and one that is gone is given up', async () => {
  const it = openPage();
  it.reply = () => undefined;
  it.start();
  const waits: number[] = [];
  it.heard();
  for (let tries = 0; tries < 6; tries++) {
    await it.say({ action: 'hello' });
    for (const wait of [400, 600, 1500]) {
      await it.pass(wait);
      if (!it.heard().includes('bridge-ready 11111111111111111111111111111111')) continue;
      waits.push(tries);
      break;
    }
  }
  assert.deepEqual(waits, [0, 1, 2]);
  it.push({ type: 'bridge-refresh' });
  it.runtime.id = undefined;
  await it.say({ action: 'hello' });
  assert.deepEqual(it.heard(), [`bridge-ready ${ONE}`, `disconnected ${ONE}`]);
  assert.equal(await it.say({ action: 'hello' }), true, 'nobody is there any more');
});

test('of two scripts in one page only the newer one answers', async () => {
  const it = openPage();
  const { destroy } = it.start();
  destroy();
  it.start();
  it.heard();
  await it.say({ action: 'hello' });
  assert.deepEqual([it.asked.length, it.heard()], [1, [`available ${ONE}`]]);
});
