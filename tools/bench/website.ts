// A website in the app's window: how soon it stands there, against the same browser alone, and how soon a click shows.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type CDPSession, chromium, type Page } from 'playwright-core';
import { findBrowser } from '../../platform/shell/find-browser.ts';
import { hostRules } from '../../platform/shell/launch.ts';
import { startProductServer } from '../../product-server/server.ts';
import { call, startApp } from '../../tests/app.ts';
import { type BenchResult, median } from './result.ts';
import { now, PAINTED } from './shell.ts';

const ROUNDS = 9;
const CLICK_LIMIT = 100;
const HOST = 'farben.example';
const COLOURS = ['#ff0000', '#0000ff'];

/** Each page has its colour, and turns green and back when it is clicked. */
const page = (
  path: string,
) => `<!doctype html><title>Farben</title><body style="background: ${COLOURS[Number(path.slice(1))]}">
<p style="margin-top: 200px">Hier<script>
const own = document.body.style.background;
onmousedown = () => (document.body.style.background = document.body.style.background === own ? '#00ff00' : own);
</script>`;

/** Waits for another colour in the picture; gives its moment, in milliseconds since 1970. */
const CHANGED = `function () {
  const pen = this.getContext('2d');
  const colour = () => [...pen.getImageData(20, 20, 1, 1).data].map((part) => part >> 7).join();
  const before = colour();
  return new Promise((done) => {
    const look = () => (colour() === before ? requestAnimationFrame(look) : done(performance.timeOrigin + performance.now()));
    look();
  });
}`;

/** The picture lies where no script of the page can reach it. */
async function pictureIn(devtools: CDPSession): Promise<string> {
  const { nodes } = await devtools.send('DOM.getFlattenedDocument', { depth: -1, pierce: true });
  const parents = new Map(nodes.map((node) => [node.nodeId, node]));
  const canvas = nodes.find(({ localName, parentId }) => localName === 'canvas' && parentId && parents.has(parentId));
  const { object } = await devtools.send('DOM.resolveNode', { nodeId: canvas?.nodeId ?? 0 });
  return object.objectId ?? '';
}

async function changes(window: Page, cause: () => Promise<unknown>): Promise<number> {
  const devtools = await window.context().newCDPSession(window);
  const objectId = await pictureIn(devtools);
  const changed = devtools.send('Runtime.callFunctionOn', {
    objectId,
    functionDeclaration: CHANGED,
    awaitPromise: true,
    returnByValue: true,
  });
  const begin = now();
  await cause();
  const moment = (await changed).result.value as number;
  await devtools.detach();
  return moment - begin;
}

export async function run(): Promise<BenchResult[]> {
  const folder = mkdtempSync(join(tmpdir(), 'website-bench-'));
  const headers = { 'Content-Type': 'text/html' };
  const sites = { [HOST]: ({ url }: { readonly url: URL }) => ({ body: page(url.pathname), headers }) };
  const server = await startProductServer({ dataDir: join(folder, 'server'), sites });
  const app = await startApp({ dataDir: mkdtempSync(join(folder, 'profile-')), mapping: server.mapping });
  const alone = await chromium.launch({ executablePath: findBrowser(), args: hostRules(server.mapping) });
  try {
    const window = app.page;
    const bounds = { x: 300, y: 100, width: 600, height: 400 };
    const open = (round: number) =>
      call(window, 'site-view', { action: 'open', url: `https://${HOST}/${round % 2}`, bounds, cover: 'none' });
    const other = await alone.newPage({ ignoreHTTPSErrors: true });
    await open(1);
    await window.waitForTimeout(3000);
    const [ours, peer, clicks]: [number[], number[], number[]] = [[], [], []];
    for (let round = 0; round < ROUNDS; round++) {
      ours.push(await changes(window, () => open(round)));
      await window.waitForTimeout(500);
      clicks.push(await changes(window, () => window.mouse.click(600, 300)));
      const begin = now();
      await other.goto(`https://${HOST}/${round % 2}`);
      peer.push(((await other.evaluate(PAINTED)) as number) - begin);
    }
    const [soon, least, click] = [median(ours), median(peer), median(clicks)];
    const unit = { unit: 'ms', higherIsBetter: false } as const;
    return [
      {
        name: 'A website in the window, against the same browser alone',
        ours: soon,
        peer: least,
        ratio: soon / least,
        ...unit,
      },
      {
        name: 'From a click in it to the changed picture, against its limit',
        ours: click,
        peer: CLICK_LIMIT,
        isLimit: true,
        ratio: click / CLICK_LIMIT,
        ...unit,
      },
    ];
  } finally {
    await Promise.all([alone.close(), app.quit()]);
    await server.close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  }
}
