// The app with many tabs: what one tab's new title costs in app and browser together, how soon it is seen, and how much
// travels for it; and the app's own list, drawn again from a snapshot with the same rows.
import type { Page } from 'playwright-core';
import { news, partsOf } from '../../app/desktop/windows/state-parts.ts';
import { state } from '../../tests/app.ts';
import { type BenchResult, median } from './result.ts';
import { exactly, pause, processorTime, startWithTabs } from './tabs/app.ts';

const CHANGES = 10;
const COUNTED = 21;
/** In milliseconds. By then a new title is there, and all that follows from it is done. */
const MOMENT = 400;
const DRAWINGS = 200;
const LIMIT = 50;
/** How much processor time a new title may take, in milliseconds, however many tabs there are. */
const WORK = 20;

/** When the word is on the screen, in milliseconds since 1970. */
const shownAt = (page: Page, word: string) =>
  page.evaluate(
    (text) =>
      new Promise<number>((done) => {
        const list = document.getElementById('rooms') as HTMLElement;
        const observer = new MutationObserver((changes) => {
          if (!changes.some(({ target }) => target.textContent?.includes(text))) return;
          observer.disconnect();
          requestAnimationFrame(() => done(performance.timeOrigin + performance.now()));
        });
        observer.observe(list, { subtree: true, childList: true, characterData: true });
      }),
    word,
  );

/** The list's own work, from a snapshot in which nothing is new. */
const redrawing = (page: Page) =>
  page.evaluate(async (times) => {
    const list = (globalThis as unknown as { TivoraBrowserList: { render(state: object): void } }).TivoraBrowserList;
    const whole = (await window.Tivora.call('state')) as object;
    list.render(whole);
    return Array.from({ length: times }, () => {
      const start = performance.now();
      list.render({ ...whole });
      return performance.now() - start;
    });
  }, DRAWINGS);

async function measure(tabs: number): Promise<BenchResult[]> {
  const { page, pid, rename, close } = await startWithTabs(tabs);
  const limited = (name: string, ours: number, peer: number, unit: string) =>
    ({ name, ours, peer, isLimit: true, unit, higherIsBetter: false, ratio: ours / peer }) satisfies BenchResult;
  try {
    const times: number[] = [];
    for (let change = 0; change < CHANGES; change++) {
      const title = `Neuer Titel ${change}`;
      const shown = shownAt(page, title);
      // The page has to look out for it first, and changes in a row would wait for each other.
      await pause(600);
      const sent = performance.timeOrigin + performance.now();
      rename(title);
      times.push((await shown) - sent);
    }
    // The work is measured once more without an observer, which costs more than the title itself. What the app does by
    // itself in the same time is taken off, and the median leaves out what comes only now and then.
    const works: number[] = [];
    for (let change = 0; change < COUNTED; change++) {
      const before = processorTime(pid, false, exactly);
      await pause(MOMENT);
      const between = processorTime(pid, false, exactly);
      rename(`Noch ein Titel ${change}`);
      await pause(MOMENT);
      works.push(processorTime(pid, false, exactly) - between - (between - before));
    }
    const work = median(works);

    const whole = partsOf(await state(page));
    rename('Ein letzter Titel');
    await pause(500);
    const size = (news(whole, partsOf(await state(page)))?.length ?? 0) / 1000;
    return [
      limited(`A tab's new title with ${tabs} tabs, in app and browser`, work, WORK, 'ms'),
      limited(`A tab's new title with ${tabs} tabs, until it is seen`, median(times), LIMIT, 'ms'),
      limited(`What travels for it with ${tabs} tabs`, size, 2, 'KB'),
      limited(`The same ${tabs} rows in a new snapshot`, median(await redrawing(page)), 1, 'ms'),
    ];
  } finally {
    await close();
  }
}

export async function run(): Promise<BenchResult[]> {
  // Only Linux tells how long a process and those below it have worked.
  if (process.platform !== 'linux') return [];
  const results: BenchResult[] = [];
  for (const tabs of [50, 500, 1000, 2000]) results.push(...(await measure(tabs)));
  return results;
}
