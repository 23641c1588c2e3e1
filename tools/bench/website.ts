// A website in the main window: how soon a click is seen, what a page costs that stands still, and how long a site
// takes to stand there, against the same browser alone.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { findBrowser } from '../../platform/shell/find-browser.ts';
import { hostRules } from '../../platform/shell/launch.ts';
import { startProductServer } from '../../product-server/server.ts';
import { call, startApp } from '../../tests/app.ts';
import { sitePicture } from '../../tests/site-picture.ts';
import { until } from '../../tests/waiting.ts';
import { type BenchResult, median } from './result.ts';
import { pause, processorTime } from './tabs/app.ts';

const ROUNDS = 9;
const CLICK_LIMIT = 100;
const SETTLED = 3000;
const WATCHED = 4000;

/** Each address has a colour of its own, and each click changes it. */
const site = (path: string) => `<!doctype html><title>Benchmark</title><body style="background: ${path.slice(1)}">
<input autofocus><script>
onmousedown = () => { document.body.style.background = document.body.style.background === 'black' ? 'white' : 'black'; };
</script>`;

/** Milliseconds until the middle of the picture looks different, from now or from the next click. */
const CHANGED = `function (clicked) {
  const pen = this.getContext('2d');
  const look = () => pen.getImageData(this.width / 2, this.height / 2, 1, 1).data[0];
  const before = look();
  this.changed = new Promise((done) => {
    const begin = () => {
      const start = performance.now();
      const again = () => Math.abs(look() - before) > 100 ? done(performance.now() - start) : setTimeout(again, 1);
      again();
    };
    if (clicked) addEventListener('pointerdown', begin, { once: true, capture: true });
    else begin();
  });
}`;

/** Does something to the picture, and tells how long it takes to change. */
type Watch = (clicked: boolean, act: () => Promise<unknown>) => Promise<number>;

async function watchPicture(page: Page): Promise<Watch> {
  const run = await sitePicture(page);
  return async (clicked, act) => {
    await run(CHANGED, clicked);
    await act();
    return run('function () { return this.changed; }');
  };
}

/** Processor time of everything that we started, in milliseconds. */
const spent = (): number => processorTime(process.pid) - processorTime(process.pid, true);

export async function run(): Promise<BenchResult[]> {
  const folder = mkdtempSync(join(tmpdir(), 'website-bench-'));
  const server = await startProductServer({
    dataDir: join(folder, 'server'),
    sites: { 'shop.example': ({ url }) => ({ body: site(url.pathname), headers: { 'Content-Type': 'text/html' } }) },
  });
  const app = await startApp({ dataDir: mkdtempSync(join(folder, 'profile-')), mapping: server.mapping });
  try {
    const bounds = { x: 20, y: 120, width: 760, height: 400 };
    const open = (colour: string) =>
      call(app.page, 'site-view', { action: 'open', url: `https://shop.example/${colour}`, bounds, cover: 'none' });
    const ready = () =>
      until(async () => {
        const { state } = (await call(app.page, 'site-view', { action: 'layout' })) as {
          state: { pageLoadStatus: string };
        };
        return state.pageLoadStatus === 'ready';
      });
    const idle = async () => {
      // The work that follows a start or a new page doesn't count.
      await pause(SETTLED);
      const before = spent();
      await pause(WATCHED);
      return ((spent() - before) / WATCHED) * 100;
    };
    const without = await idle();
    await open('white');
    await ready();
    const idleShare = await idle();
    const pictureChange = await watchPicture(app.page);
    const alone = await chromium.launch({ executablePath: findBrowser(), args: hostRules(server.mapping) });
    const otherPage = await alone.newPage();
    const clicks: number[] = [];
    const ours: number[] = [];
    const peer: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      const colour = round % 2 ? 'white' : 'black';
      ours.push(await pictureChange(false, () => open(colour)));
      await ready();
      const begin = performance.now();
      await otherPage.goto(`https://shop.example/${colour}`);
      await otherPage.evaluate('new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)))');
      peer.push(performance.now() - begin);
      for (let twice = 0; twice < 2; twice++) {
        await pause(500);
        clicks.push(await pictureChange(true, () => app.page.mouse.click(400, 200)));
      }
      await pause(300);
    }
    await alone.close();
    const result = (name: string, ours: number, peer: number, unit = 'ms') =>
      ({ name, ours, peer, unit, higherIsBetter: false, ratio: ours / peer }) satisfies BenchResult;
    return [
      { ...result('Click in a website to its changed picture', median(clicks), CLICK_LIMIT), isLimit: true },
      result('The app with a website that stands still, against none', idleShare, without, '% of a core'),
      // A median would hide it if every third page came a second late.
      result(
        'The slowest of some websites in the window, against the same browser alone',
        Math.max(...ours),
        Math.max(...peer),
      ),
    ];
  } finally {
    await app.quit();
    await server.close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  }
}
