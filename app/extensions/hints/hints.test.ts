import assert from 'node:assert/strict';
import { test } from 'node:test';
import { browser, PAIRED, tab } from '../../../tests/extension-worker.ts';

const HINTS = { ...PAIRED, activityEnabled: true };
const SHOES = tab(1, 'https://shop.example/schuhe', { active: true });
const SOCKS = tab(2, 'https://shop.example/socken');
const ACCOUNT = tab(3, 'https://shop.example/konto');

type Browser = ReturnType<typeof browser>;
const counts = { browserOnline: 1, otherBrowsers: 0, pageOnline: 1, siteOnline: 1, websiteOnline: 1, posts: 0 };
const lively = (more: object) => () =>
  Response.json({ ok: true, hasContent: false, chatAvailable: true, counts: { ...counts, ...more } });
const reports = ({ asked }: Browser) =>
  asked
    .filter(({ action }) => action === 'pulse')
    .map(({ pages }) => (pages as { url: string }[]).map(({ url }) => url));
const questions = ({ asked }: Browser) => asked.filter(({ action }) => action === undefined);
const change = async (it: Browser, values: Record<string, unknown>) => {
  Object.assign(it.stored, values);
  const changes = Object.entries(values).map(([key, newValue]) => [key, { newValue }]);
  it.events.changed.tell(Object.fromEntries(changes), 'local');
  await it.settle();
};
const popup = (it: Browser) => it.ask({ type: 'site-activity' }) as Promise<Record<string, unknown>>;

test('without consent nothing is asked or told, and whoever takes it back is forgotten at once', async () => {
  const tabs = [SHOES, SOCKS, ACCOUNT, tab(4, 'https://shop.example/privat', { incognito: true })];
  for (const [stored, reason] of [
    [{}, 'paused'],
    [{ ...HINTS, enabled: false }, 'paused'],
    [{ activityEnabled: true }, 'paused'],
    [PAIRED, 'consent'],
  ] as const) {
    const it = browser({ ...stored }, { tabs });
    await it.start();
    assert.deepEqual(await popup(it), { ok: false, reason });
    await it.pass(60_000);
    assert.deepEqual([it.asked, it.stored.presenceVisitor], [[], undefined]);
  }

  const it = browser({ ...HINTS }, { tabs });
  await it.start();
  await it.pass(1000);
  assert.deepEqual(reports(it), [[SHOES.url, SOCKS.url]]);
  assert.doesNotMatch(JSON.stringify(it.asked), /konto|privat/);
  await change(it, { activityEnabled: false });
  await it.pass(1000);
  assert.deepEqual(reports(it).at(-1), []);
  const { length } = it.asked;
  it.events.activated.tell();
  it.events.alarm.tell({ name: 'site-activity' });
  await it.pass(120_000);
  assert.equal(it.asked.length, length);
});

test('of hundreds of pages, others learn of the one that somebody reads', async () => {
  const tabs = Array.from({ length: 250 }, (_, id) => tab(id, `https://shop.example/${id}`, { active: id === 249 }));
  const it = browser({ ...HINTS }, { tabs });
  await it.start();
  await it.pass(1000);
  const [told = []] = reports(it);
  assert.deepEqual([told.length, told[0], told[1]], [200, tabs[249]?.url, tabs[0]?.url]);
});

test('the app, the web app’s pages and the eye each keep tabs back', async () => {
  const tabs = [SHOES, SOCKS, tab(5, 'https://tivora.example/app/')];
  const it = browser({ ...HINTS }, { tabs });
  await it.start();
  const socket = await it.connect();
  const shown = async () => {
    await it.pass(1000);
    return reports(it)
      .at(-1)
      ?.map((url) => url.split('/').at(-1));
  };
  assert.deepEqual(await shown(), ['schuhe', 'socken']);
  socket.hear({ type: 'presence-policy', allowed: [] });
  assert.deepEqual(await shown(), []);
  socket.hear({ type: 'presence-policy', allowed: [2, 1, 1] });
  assert.deepEqual(await shown(), ['schuhe', 'socken']);
  const { length } = it.asked;
  for (const same of [[1, 2], [1.5], Array(501).fill(1)]) socket.hear({ type: 'presence-policy', allowed: same });
  await shown();
  assert.equal(it.asked.length, length, 'nothing new, or no list of tabs');
  socket.hear({ type: 'presence-policy', allowed: [1] });
  assert.deepEqual(await shown(), ['schuhe']);
  socket.end(4000);
  await it.pass(5000);
  assert.deepEqual(await shown(), ['schuhe'], 'the app is mostly back at once');
  it.sockets.at(-1)?.end(1006);
  assert.deepEqual(await shown(), ['schuhe', 'socken'], 'it has gone');
  await it.askAs(5, { action: 'hello' });
  await it.askAs(5, { action: 'presence-policy', allowed: [1, 5] });
  assert.deepEqual(await shown(), ['schuhe']);
  // The browser stops the worker; what others keep back stays back.
  await it.start();
  await it.pass(30_000);
  assert.deepEqual(await shown(), ['schuhe']);
  await it.ask({ type: 'visibility', tabId: 1, visible: false });
  assert.deepEqual(await shown(), []);
  assert.deepEqual(await popup(it), { ok: false, reason: 'hidden' });
  await it.ask({ type: 'visibility', tabId: 1, visible: true });
  await it.askAs(5, { action: 'leave' });
  assert.deepEqual(await shown(), ['schuhe', 'socken']);
  await it.askAs(5, { action: 'hello' });
  await it.askAs(5, { action: 'presence-policy', allowed: [1, 5] });
  assert.deepEqual(await shown(), ['schuhe']);
  // The browser put the page to rest, and told nobody.
  tabs.pop();
  it.events.activated.tell();
  assert.deepEqual(await shown(), ['schuhe', 'socken']);
});

test('the button glows for what is new, until somebody has looked', async () => {
  const it = browser({ ...HINTS }, { tabs: [SHOES] });
  it.serve(lively({}));
  await it.start();
  await it.pass(1000);
  assert.equal(it.icons.get(1), undefined);
  it.serve(lively({ otherBrowsers: 1 }));
  const check = async () => {
    await it.pass(25_000);
    it.events.alarm.tell({ name: 'site-activity' });
    await it.pass(5000);
    return it.icons.get(1);
  };
  assert.equal(await check(), 'icon-active.png');
  const seen = await popup(it);
  assert.deepEqual([seen.ok, seen.url, seen.title], [true, SHOES.url, 'Tab 1']);
  assert.equal(await check(), 'icon.png');
  it.serve(lively({ otherBrowsers: 1, pageOnline: 5 }));
  assert.equal(await check(), 'icon.png', 'more people in the chat are nothing new');
  await it.start();
  assert.equal(await check(), 'icon.png', 'the worker was stopped in between');
  it.serve(lively({ otherBrowsers: 2 }));
  assert.equal(await check(), 'icon-active.png');
});

test('one question serves all for a while, and only a whole answer counts', async () => {
  const it = browser({ ...HINTS }, { tabs: [{ ...SHOES }] });
  await it.start();
  await it.pass(1000);
  const before = questions(it).length;
  await Promise.all([popup(it), popup(it)]);
  await it.pass(10_000);
  await popup(it);
  assert.ok(questions(it).length - before <= 1);
  for (const answer of [
    () => Response.json({ ok: true }),
    () => Response.json({ ok: true, counts, filler: 'x'.repeat(4096) }),
    () => Response.json({ ok: true, counts }, { status: 500 }),
    () => new Response('{"ok":true'),
    () => Promise.reject(new Error('No network')),
  ]) {
    it.serve(answer);
    await it.pass(21_000);
    assert.deepEqual(await popup(it), { ok: false, reason: 'offline' });
  }
});

test('an answer for a page that was left is dropped', async () => {
  const tabs = [{ ...SHOES }];
  const it = browser({ ...HINTS }, { tabs });
  const late = Promise.withResolvers<Response>();
  it.serve(({ action }) => (action ? Response.json({ ok: true }) : late.promise));
  await it.start();
  const asked = popup(it);
  await it.settle();
  tabs[0] = { ...SHOES, url: SOCKS.url ?? '' };
  it.events.updated.tell(1, { url: SOCKS.url }, tabs[0]);
  late.resolve(lively({ otherBrowsers: 3 })());
  assert.deepEqual(await asked, { ok: false, reason: 'changed' });
  assert.notEqual(it.icons.get(1), 'icon-active.png');
});

test('the id changes every day', async () => {
  const day = { presenceVisitor: 'ab'.repeat(32), presenceDay: '1970-01-01' };
  for (const [stored, same] of [
    [day, true],
    [{ ...day, presenceDay: '1969-12-31' }, false],
    [{ ...day, presenceVisitor: 'AB' }, false],
  ] as const) {
    const it = browser({ ...HINTS, ...stored }, { tabs: [SHOES] });
    await it.start();
    await it.pass(1000);
    assert.match(String(it.asked[0]?.visitor), /^[0-9a-f]{64}$/);
    assert.equal(it.asked[0]?.visitor === day.presenceVisitor, same);
    assert.deepEqual([it.stored.presenceVisitor, it.stored.presenceDay], [it.asked[0]?.visitor, '1970-01-01']);
  }
});

test('at midnight nobody has company of their own id of yesterday', async () => {
  for (const moves of [false, true]) {
    const it = browser({ ...HINTS, nativeEnabled: false }, { tabs: [SHOES] });
    await it.start();
    const check = async () => {
      it.events.alarm.tell({ name: 'site-activity' });
      await it.pass(1000);
    };
    // The browser's day began 1000 seconds ago.
    await it.pass(86_390_000 - 1_000_000);
    await check();
    const { presenceVisitor: old } = it.stored;
    await it.pass(20_000);
    // The new day may begin with another page.
    if (moves) it.events.updated.tell(1, { url: SHOES.url }, SHOES);
    await check();
    const told = it.asked.filter(({ action }) => action === 'pulse').slice(-3);
    assert.deepEqual(
      told.map(({ visitor, pages }) => [visitor === old, (pages as object[]).length]),
      [
        [true, 1],
        [true, 0],
        [false, 1],
      ],
    );
  }
});
