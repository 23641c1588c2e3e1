// Pages in which something moves, or goes by itself, while a test looks at them.
import type { Frame, Locator, Page } from 'playwright-core';
import { until } from './waiting.ts';

/** Measures what has come to rest: rows that were out of sight only guess their height until they are drawn. */
export async function atRest<Measure extends string | number | undefined>(
  page: Page | Frame,
  measure: () => Promise<Measure>,
): Promise<Measure> {
  let before = await measure();
  await until(async () => {
    await page.evaluate(() => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))));
    const now = await measure();
    const isSame = now === before;
    before = now;
    return isSame;
  });
  return before;
}

/** Puts the pointer there, and waits until the page has heard of it, which comes with its next frame. */
export async function rest(on: Locator): Promise<void> {
  await on.hover();
  await on.and(on.page().locator(':hover')).waitFor();
}

/** Until this is undone, the page takes no message away by itself: a busy machine may look only after seconds. */
export async function keepMessages(page: Page): Promise<() => Promise<void>> {
  await page.evaluate(() => {
    const own = window as unknown as { setTimeout: unknown; realTimeout: typeof setTimeout };
    own.realTimeout = window.setTimeout;
    own.setTimeout = (run: () => void, wait = 0, ...given: []) =>
      wait < 3000 ? own.realTimeout(run, wait, ...given) : 0;
  });
  return () =>
    page.evaluate(() => {
      window.setTimeout = (window as unknown as { realTimeout: typeof setTimeout }).realTimeout;
      document.getElementById('toast')?.hidePopover();
    });
}
