// The app with many tabs: what one tab's new title costs in app and browser together, how soon it is seen, and how much
// travels for it; and the app's own list, drawn again from a snapshot with the same rows.
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { news, partsOf } from '../../app/desktop/windows/state-parts.ts';
import { startProductServer } from '../../product-server/server.ts';
import { call, connect, runApp, state } from '../../tests/app.ts';
import { freePort } from '../../tests/meeting.ts';
import { dial } from '../../tests/scripted-browser.ts';
import { until } from '../../tests/waiting.ts';
import { type BenchResult, median } from './result.ts';

const CHANGES = 10;
const DRAWINGS = 200;
/** More than this an extension doesn't report. */
const TABS = 500;
const LIMIT = 50;
/** Kernel ticks of processor time. */
const TICK = 10;

const pause = (milliseconds: number) => new Promise((done) => setTimeout(done, milliseconds));

const tab = (browser: number, id: number) => ({
  id,
  url: `https://www.seite${id % 50}.example/artikel/${browser}/${id}`,
  title: `Ein Artikel über Höhenwege ${browser}-${id}`,
  active: id === 0,
});

/** Of a process and all below it, in milliseconds; nothing where the system doesn't tell. */
function processorTime(root: number): number {
  const processes = readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .flatMap((pid) => {
      try {
        const fields = readFileSync(`/proc/${pid}/stat`, 'utf8')
          .replace(/^.*\) /s, '')
          .split(' ')
          .map(Number);
        return [{ pid: Number(pid), parent: fields[1] ?? 0, time: (fields[11] ?? 0) + (fields[12] ?? 0) }];
      } catch {
        // It has ended meanwhile.
        return [];
      }
    });
  const sum = (pid: number): number =>
    processes
      .filter(({ parent }) => parent === pid)
      .reduce((all, child) => all + child.time * TICK + sum(child.pid), 0);
  return sum(root) + (processes.find(({ pid }) => pid === root)?.time ?? 0) * TICK;
}

/** When the word is on the screen, in milliseconds since 1970. */
const seen = (page: Page, word: string) =>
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
  const folder = mkdtempSync(join(tmpdir(), 'titles-bench-'));
  const server = await startProductServer({ dataDir: join(folder, 'server') });
  const port = await freePort();
  const dataDir = join(folder, 'profile');
  mkdirSync(dataDir);
  const { child, ended } = await runApp({ dataDir, mapping: server.mapping, args: [`--bridge-port=${port}`] });
  const limited = (name: string, ours: number, peer: number, unit: string) =>
    ({ name, ours, peer, isLimit: true, unit, higherIsBetter: false, ratio: ours / peer }) satisfies BenchResult;
  try {
    const page = await connect(dataDir);
    await until(async () => (await state(page)).bridgeReady);
    const { code: token } = (await call(page, 'pairing-code')) as { code: string };
    const lists = Array.from({ length: Math.ceil(tabs / TABS) }, (_, browser) =>
      Array.from({ length: Math.min(tabs, TABS) }, (_, id) => tab(browser, id)),
    );
    const browsers = await Promise.all(lists.map(() => dial({ port, token })));
    for (const [place, browser] of browsers.entries()) browser.report(lists[place] ?? []);
    await until(async () => (await page.locator('[data-tab]').count()) >= tabs);
    // Until the chats have their rooms, there is other work.
    await pause(3000);

    const idle = processorTime(child.pid as number);
    await pause(3000);
    const perSecond = (processorTime(child.pid as number) - idle) / 3000;
    const times: number[] = [];
    const before = processorTime(child.pid as number);
    const began = performance.now();
    for (let change = 0; change < CHANGES; change++) {
      const title = `Neuer Titel ${change}`;
      const shown = seen(page, title);
      // The page has to look out for it first, and changes in a row would wait for each other.
      await pause(600);
      const sent = performance.timeOrigin + performance.now();
      browsers[0]?.report((lists[0] ?? []).map((each) => (each.id === 3 ? { ...each, title } : each)));
      times.push((await shown) - sent);
    }
    await pause(500);
    const rest = (performance.now() - began) * perSecond;
    const work = (processorTime(child.pid as number) - before - rest) / CHANGES;

    const whole = await state(page);
    const [first, ...others] = whole.browsers;
    const renamed = first && {
      ...first,
      tabs: first.tabs.map((row, at) => (at === 3 ? { ...row, title: 'Neu' } : row)),
    };
    const next = partsOf({ ...whole, browsers: renamed ? [renamed, ...others] : [] });
    const size = (news(partsOf(whole), next)?.length ?? 0) / 1000;
    return [
      limited(`A tab's new title with ${tabs} tabs, in app and browser`, work, LIMIT, 'ms'),
      limited(`A tab's new title with ${tabs} tabs, until it is seen`, median(times), LIMIT, 'ms'),
      limited(`What travels for it with ${tabs} tabs`, size, 2, 'KB'),
      limited(`The same ${tabs} rows in a new snapshot`, median(await redrawing(page)), 1, 'ms'),
    ];
  } finally {
    child.kill();
    await ended;
    await server.close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  }
}

export async function run(): Promise<BenchResult[]> {
  // Only there a process tells what it and those below it have worked.
  if (process.platform !== 'linux') return [];
  const results: BenchResult[] = [];
  for (const tabs of [50, 500, 1000, 2000]) results.push(...(await measure(tabs)));
  return results;
}
