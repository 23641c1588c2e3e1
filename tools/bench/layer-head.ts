// How soon a Second Layer's head stands in the main window, against an empty page of ours in the same frame.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { startProductServer } from '../../product-server/server.ts';
import { call, startApp } from '../../tests/app.ts';
import { buildPages } from '../build.ts';
import { type BenchResult, median } from './result.ts';

const ROUNDS = 25;

export async function run(): Promise<BenchResult[]> {
  const folder = mkdtempSync(join(tmpdir(), 'layer-bench-'));
  const pages = await buildPages(join(folder, 'pages'));
  writeFileSync(join(pages, 'desktop/ui/empty.html'), '<!doctype html><title>Benchmark</title><h1>Here</h1>');
  const shop = () => ({ body: 'A page', headers: { 'Content-Type': 'text/html' } });
  const server = await startProductServer({ dataDir: join(folder, 'server'), sites: { 'shop.example': shop } });
  const dataDir = mkdtempSync(join(folder, 'profile-'));
  const app = await startApp({ dataDir, pages, mapping: server.mapping });
  try {
    await call(app.page, 'open-layer', { url: 'https://shop.example/', title: 'Shop' });
    await app.page.waitForSelector('.layer-frame');
    const ours: number[] = [];
    const empty: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      empty.push(await inFrame(app.page, 'empty.html'));
      ours.push(await inFrame(app.page, 'layer-embed.html'));
    }
    const [head, peer] = [median(ours), median(empty)];
    const name = 'Head of a Second Layer, against an empty page in its frame';
    return [{ name, ours: head, peer, unit: 'ms', higherIsBetter: false, ratio: head / peer }];
  } finally {
    await app.quit();
    await server.close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  }
}

/** Loads the page into the frame anew, until its heading is on the screen. */
const inFrame = (page: Page, source: string): Promise<number> =>
  page.evaluate(async (src) => {
    const old = document.querySelector('.layer-frame') as HTMLIFrameElement;
    const frame = old.cloneNode() as HTMLIFrameElement;
    frame.src = src;
    const begin = performance.now();
    old.replaceWith(frame);
    const drawn = () => new Promise(requestAnimationFrame);
    while (!frame.contentDocument?.querySelector('h1')) await drawn();
    await drawn();
    return performance.now() - begin;
  }, source);
