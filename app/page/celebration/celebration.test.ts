import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import type { Page } from 'playwright-core';
import { openBarePage } from '../../../tests/bare-page.ts';
import type { festive } from './festive.ts';
import { createFireworks, MOST_PARTICLES } from './fireworks.ts';
import type { celebrate } from './level-celebration.ts';

type Given = typeof globalThis & {
  module: { festive: typeof festive; celebrate: typeof celebrate };
  answer: (saved: boolean) => void;
  current: boolean;
};
let page: Page;
let close = async () => {};
const forget = () =>
  page.evaluate(() => {
    (globalThis as unknown as Given).current = false;
  });
const hide = (hidden: boolean) =>
  page.evaluate((value) => {
    Object.defineProperty(document, 'hidden', { configurable: true, value });
    document.dispatchEvent(new Event('visibilitychange'));
  }, hidden);
before(async () => {
  const folder = './app/page/celebration';
  ({ page, close } = await openBarePage(
    `export * from '${folder}/festive.ts'; export * from '${folder}/level-celebration.ts'`,
  ));
});
after(() => close());

test('the firework stays within its limits on the largest screen', () => {
  const context = new Proxy({}, { get: () => () => {}, set: () => true }) as CanvasRenderingContext2D;
  const fireworks = createFireworks();
  let most = 0;
  for (let elapsed = 0; elapsed <= 12_000; elapsed += 16) {
    fireworks.draw(context, 3840, 2160, elapsed, 0.016);
    most = Math.max(most, fireworks.particles);
  }
  assert.equal(fireworks.bursts, 11);
  assert.ok(most > 500 && most <= MOST_PARTICLES, `${most} at once`);
});

test('the effect ends by itself, makes way at once, and leaves nothing', async () => {
  const client = await page.context().newCDPSession(page);
  const listeners = async () => {
    const counts = ['window', 'document'].map(async (expression) => {
      const { result } = await client.send('Runtime.evaluate', { expression });
      return (await client.send('DOMDebugger.getEventListeners', { objectId: result.objectId ?? '' })).listeners.length;
    });
    return Promise.all(counts);
  };
  const none = await listeners();
  await page.clock.install({ time: 0 });
  // The clock goes on by itself until then, and never back.
  await page.clock.pauseAt(3_600_000);
  const start = (duration?: unknown) =>
    page.evaluate((given) => {
      const page = globalThis as unknown as Given;
      page.current = true;
      const options = { isCurrent: () => page.current, duration: given as number };
      return page.module.festive.start(options) !== null;
    }, duration);
  const isThere = async () => (await page.locator('canvas').count()) === 1;

  for (const [duration, lasts] of [
    [3000, 6000],
    [60_000, 12_000],
    ['bald', 10_000],
  ] as const) {
    assert.ok(await start(duration));
    await page.clock.runFor(lasts - 200);
    assert.ok(await isThere(), `${duration}`);
    await page.clock.runFor(400);
    assert.ok(!(await isThere()), `${duration}`);
  }
  for (const [why, end] of [
    ['its occasion is gone', forget],
    ['nobody sees the page', () => hide(true)],
    ['nobody wants motion', () => page.emulateMedia({ reducedMotion: 'reduce' })],
  ] as const) {
    assert.ok(await start(), why);
    await page.clock.runFor(500);
    assert.ok(await isThere(), why);
    await end();
    await page.clock.runFor(50);
    await page.locator('canvas').waitFor({ state: 'detached' });
    await hide(false);
  }
  assert.ok(!(await start()));
  assert.deepEqual([await isThere(), await listeners()], [false, none]);
  await page.emulateMedia({ reducedMotion: 'no-preference' });
});

test('a level is celebrated once the server knows, and only for who still looks', async () => {
  const dialog = page.locator('.level-up');
  const open = (key: string) =>
    page.evaluate((name) => {
      const page = globalThis as unknown as Given;
      page.current = true;
      const acknowledge = () =>
        new Promise<void>((done, fail) => {
          page.answer = (saved) => (saved ? done() : fail(new Error('Gerade nicht')));
        });
      const options = { key: name, isCurrent: () => page.current };
      return page.module.celebrate({ name: 'Impulsgeber' }, 5, acknowledge, options) !== undefined;
    }, key);
  const answer = (saved: boolean) => page.evaluate((yes) => (globalThis as unknown as Given).answer(yes), saved);
  const shows = async () => [
    await dialog.getAttribute('data-state'),
    await dialog.locator('canvas').count(),
    await page.evaluate(() => document.activeElement?.textContent?.trim()),
  ];
  const confirm = dialog.getByRole('button', { name: 'OK · Aufstieg bestätigen' });

  assert.deepEqual([await open('a'), await open('a'), await open('b')], [true, false, false]);
  await dialog.getByRole('button', { name: 'Später' }).click();
  assert.ok(await open('a'));
  await confirm.click();
  await answer(false);
  await dialog.getByText('Dein Aufstieg bleibt offen.').waitFor();
  assert.deepEqual(await shows(), ['pending', 0, 'OK · Aufstieg bestätigen']);
  await confirm.click();
  assert.deepEqual((await shows()).slice(0, 2), ['confirming', 0]);
  await answer(true);
  await dialog.getByText('Dein Aufstieg ist bestätigt.').waitFor();
  assert.deepEqual(await shows(), ['confirmed', 1, 'Weiter geht’s']);
  await page.keyboard.press('Enter');
  await dialog.waitFor({ state: 'detached' });
  assert.deepEqual([await page.locator('canvas').count(), await open('a')], [0, false]);

  // Anyone who presses twice still gets to see it.
  await page.evaluate(() => void (globalThis as unknown as Given).module.celebrate({ name: 'Impulsgeber' }, 5));
  await confirm.dblclick();
  assert.equal(await dialog.getAttribute('data-state'), 'confirmed');
  await page.keyboard.press('Escape');
  await dialog.waitFor({ state: 'detached' });

  // The yes comes when nobody waits for it any more: it counts, and celebrates nothing.
  for (const [key, leave] of [
    ['closed', () => page.keyboard.press('Escape')],
    ['another account', forget],
  ] as const) {
    assert.ok(await open(key), key);
    await confirm.click();
    await leave();
    await answer(true);
    assert.equal(await page.locator('canvas').count(), 0, key);
    await page.evaluate(() => document.querySelector('dialog')?.close());
    await dialog.waitFor({ state: 'detached' });
    assert.ok(!(await open(key)), key);
  }
});
