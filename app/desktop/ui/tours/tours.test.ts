// The tours on the page alone: what they point at, what they keep, and what they cost while nothing moves.
import assert from 'node:assert/strict';
import { after, before, beforeEach, test } from 'node:test';
import type { AlonePage } from '../../../../tests/page.ts';
import { openPage, someState } from '../../../../tests/page.ts';
import { accessible, picture } from '../../../../tests/pictures.ts';
import { until } from '../../../../tests/waiting.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { AREAS, FIRST_STEPS, type FirstSteps, firstStepsIn } from '../../../shared/tours/first-steps.ts';

const MIRA = { id: 'mira', username: 'Mira' } as AppState['account'];
const { workspace } = someState();
const member = someState({ account: MIRA, workspace: { ...workspace, slots: ['layer', 'websites'] } });
const CARD = '#workspace-walkthrough';

let alone: AlonePage;
let page: AlonePage['page'];
/** What the main process has stored. */
let stored: FirstSteps;
let isFull = false;
before(async () => {
  alone = await openPage(member);
  ({ page } = alone);
  alone.answers['set-preference'] = async ({ key, value }: { key: string; value: string }) => {
    if (isFull) return { ok: false };
    if (key === FIRST_STEPS) stored = firstStepsIn(value);
    return { ok: true };
  };
});
after(() => alone.close());
beforeEach(async () => {
  stored = {};
  await begin();
});

/** Begins anew, as somebody who has seen nothing yet. */
async function begin(change: Partial<AppState> = {}): Promise<void> {
  const profileKey = `profile ${Math.random()}`;
  await alone.push({ ...member, ...change, profileKey });
  await page.waitForSelector('.tour', { state: 'detached' });
}
const openArea = (which: string) =>
  page.evaluate((name) => {
    const { TivoraOnboarding } = globalThis as unknown as { TivoraOnboarding: { openArea(which: string): void } };
    TivoraOnboarding.openArea(name);
  }, which);
const frames = (count: number) =>
  page.evaluate(async (left) => {
    for (let frame = 0; frame < left; frame++) await new Promise(requestAnimationFrame);
  }, count);

for (const scale of ['100 %', '150 %', '70 %']) {
  test(`at ${scale}, each of the twenty features is there, and its card beside it`, async () => {
    await page.keyboard.press('Control+0');
    for (let step = 0; step < 5 && scale !== '100 %'; step++) {
      await page.keyboard.press(scale === '70 %' ? 'Control+-' : 'Control+=');
    }
    assert.equal(await page.textContent('.content-scale summary'), scale);
    const lost: string[] = [];
    await openArea('all');
    for (const [at, area] of AREAS.entries()) {
      await page.click(`${CARD} .lines button:nth-child(${at + 1})`);
      for (let feature = 0; feature < 5; feature++) {
        await page.click(`${CARD} .steps button:nth-child(${feature + 1})`);
        await frames(3);
        const marked = await page.evaluate((card) => {
          const [ring, own] = ['.tour-ring', card].map((each) => document.querySelector(each)?.getBoundingClientRect());
          if (!ring || !own) return false;
          const apart =
            own.left >= ring.right || own.right <= ring.left || own.top >= ring.bottom || own.bottom <= ring.top;
          return apart && own.left >= 0 && own.top >= 0 && own.right <= innerWidth && own.bottom <= innerHeight;
        }, CARD);
        if (!marked) lost.push(`${area}:${feature}`);
      }
    }
    // A whole pane leaves no room beside it.
    assert.deepEqual(
      lost.filter((feature) => feature !== 'bottom:3'),
      [],
    );
    await page.keyboard.press('Escape');
    await page.waitForSelector(CARD, { state: 'detached' });
    await page.keyboard.press('Control+0');
  });
}

test('what is confirmed is kept, and the last feature leads to the first that was passed over', async () => {
  const heading = () => page.textContent(`${CARD} h3`);
  const next = () => page.click(`${CARD} .main`);
  await openArea('right');
  await accessible(page);
  await picture(page, 'tour', ['wide', 'medium', 'narrow']);
  await page.setViewportSize({ width: 1440, height: 900 });
  // Looking at a feature confirms nothing.
  await page.click(`${CARD} .steps button:nth-child(3)`);
  assert.deepEqual(stored, {});
  for (let feature = 2; feature < 5; feature++) await next();
  await until(async () => (await heading()) === 'Unterhaltungen öffnen');
  assert.deepEqual(stored.completedSteps?.right, [2, 3, 4]);

  isFull = true;
  await next();
  await page.locator(`${CARD} [role=alert]`, { hasText: 'konnte noch nicht gespeichert werden' }).waitFor();
  const writes = () =>
    alone.asked.filter(([name, value]) => name === 'set-preference' && (value as { key: string }).key === FIRST_STEPS);
  const { length } = writes();
  await page.keyboard.press('Escape');
  await until(() => writes().length > length);
  await frames(3);
  assert.equal(await heading(), 'Unterhaltungen öffnen', 'and it stays until it is stored');
  isFull = false;
  await next();
  await until(async () => (await heading()) === 'Persönlichen Chat beginnen');
  assert.equal(await page.locator(`${CARD} [role=alert]`).count(), 0);
  for (let feature = 1; feature < 5; feature++) await next();
  await page.waitForSelector(CARD, { state: 'detached' });
  assert.deepEqual([stored.completedAreas, stored.complete], [['right'], false]);
  const sentSteps = () =>
    alone.asked.filter(([, value]) => (value as { action?: string } | undefined)?.action === 'learning-complete');
  alone.answers['layer-request'] = () => ({ ok: true, items: [], learning: {}, saved: true });
  // The last answer is followed by a write, and an earlier delivery may still be under way.
  await until(async () => {
    await page.evaluate(() => void dispatchEvent(new Event('online')));
    return Object.keys(stored.learningPending ?? {}).length === 0;
  });
  assert.equal(sentSteps().length, 5);
});

test('a press beside the card ends the tour where it stands, and does nothing else', async () => {
  await openArea('all');
  await page.click(`${CARD} .lines button:nth-child(3)`);
  await page.click(`${CARD} .steps button:nth-child(2)`);
  await page.click('#settings');
  await page.waitForSelector(CARD, { state: 'detached' });
  assert.equal(await page.locator('#settings-dialog[open]').count(), 0);
  assert.deepEqual([stored.dismissed, stored.position], [true, { area: 'top', feature: 1 }]);
  await openArea('all');
  assert.equal(await page.textContent(`${CARD} h3`), 'Links und rechts auswählen');
  await page.getByRole('button', { name: 'Später fortsetzen' }).click();
  await page.waitForSelector(CARD, { state: 'detached' });
  assert.deepEqual([stored.dismissed, stored.deferred], [false, true]);

  // The rest of a double click that opens it lies beside it, too.
  await page.click('#settings');
  await page.click('#walkthrough-replay');
  await page.locator('.tour-menu').getByRole('button', { name: 'Webseiten & Browser' }).dblclick({ delay: 50 });
  await page.getByRole('button', { name: 'Später fortsetzen' }).click();
});

test('the card follows what it explains, and while nothing moves nothing is laid out', async () => {
  await openArea('left');
  await page.click(`${CARD} .steps button:nth-child(2)`);
  const apart = () =>
    page.evaluate(() => {
      const [ring, button] = ['.tour-ring', '#pair'].map((each) =>
        document.querySelector(each)?.getBoundingClientRect(),
      );
      return Math.round((button?.top ?? 0) - (ring?.top ?? 0));
    });
  await frames(3);
  assert.equal(await apart(), 3);
  await page.setViewportSize({ width: 1200, height: 760 });
  await until(async () => (await apart()) === 3);
  await page.setViewportSize({ width: 1440, height: 900 });

  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  const work = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return metrics.filter(({ name }) => /^(LayoutCount|RecalcStyleCount)$/.test(name)).map(({ value }) => value);
  };
  // The clock below ticks once a second: there is time between.
  await until(async () => {
    const start = await work();
    await frames(20);
    return JSON.stringify(await work()) === JSON.stringify(start);
  });
});

test('the first pages lead a guest to their registration', async () => {
  await begin({ account: null });
  await page.click('#settings');
  await page.click('#walkthrough-replay');
  await page.getByRole('button', { name: 'Erste Schritte · Onboarding' }).waitFor();
  await accessible(page);
  await picture(page, 'tour-menu', ['wide', 'narrow']);
  await page.getByRole('button', { name: 'Erste Schritte · Onboarding' }).click();
  await page.waitForSelector('#registration-tour');
  await accessible(page);
  await picture(page, 'tour-welcome', ['wide', 'narrow']);
  const next = (name: string) => page.locator('#registration-tour .main', { hasText: name }).click();
  for (const heading of [
    'Deine Seite. Deine Leute.',
    'Ein Konto macht es persönlich.',
    'Du entscheidest, was sichtbar ist.',
  ]) {
    await next('Weiter');
    await page.getByRole('heading', { name: heading }).waitFor();
  }
  await next('Kostenloses Konto erstellen');
  await page.locator('#account-form', { hasText: 'Dein Konto in drei Schritten' }).waitFor();
  await accessible(page);
  await picture(page, 'tour-register');
  assert.deepEqual(stored.registrationSteps, [0, 1, 2, 3]);
  assert.equal(stored.learningPending?.onboarding?.length, 4);
  await page.click('#account-form .account-guide button');
  assert.equal(await page.locator('.account-guide').count(), 0);
  await page.keyboard.press('Escape');

  // Anyone who signs in meanwhile has no need of them.
  await page.evaluate(() => {
    const { TivoraOnboarding } = globalThis as unknown as { TivoraOnboarding: { openWelcome(): void } };
    TivoraOnboarding.openWelcome();
  });
  await page.waitForSelector('#registration-tour');
  await begin();
});
