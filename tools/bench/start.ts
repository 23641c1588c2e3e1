// The start of the real app, from its command to the first paint of its window, against an empty browser window.
import { spawn } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { openTestScreen } from '../../platform/shell/test-screen.ts';
import { startProductServer } from '../../product-server/server.ts';
import { until } from '../../tests/waiting.ts';
import { buildPages } from '../build.ts';
import { buildApp } from '../build-app.ts';
import { type BenchResult, median } from './result.ts';
import { emptyPaint, now, PAINTED } from './shell.ts';

const STARTS = 9;

export async function run(): Promise<BenchResult[]> {
  const screen = await openTestScreen();
  const folder = mkdtempSync(join(tmpdir(), 'start-bench-'));
  const dataDir = mkdtempSync(join(folder, 'profile-'));
  const [program, pages] = await Promise.all([buildApp(), buildPages()]);
  const server = await startProductServer({ dataDir: join(folder, 'server') });
  const hosts = join(folder, 'hosts.json');
  writeFileSync(hosts, JSON.stringify(server.mapping));
  const environment = { ...process.env, TIVORA_DATA_DIR: dataDir, TIVORA_PAGES: pages, TIVORA_HOSTS: hosts };
  const flags = ['remote-debugging-port', 'bridge-port', 'relay-port'].map((port) => `--${port}=0`);
  if (!screen) flags.push('--headless');

  const start = async () => {
    const portFile = join(dataDir, 'DevToolsActivePort');
    rmSync(portFile, { force: true });
    const begin = now();
    const app = spawn(process.execPath, [program, ...flags], { stdio: 'inherit', env: environment });
    const ended = new Promise((done) => app.once('exit', done));
    const page = await until(() => existsSync(portFile) && mainPage(readFileSync(portFile, 'utf8')));
    const painted = (await page.evaluate(PAINTED)) as number;
    const ready = (await page.evaluate(READY)) as number;
    app.kill();
    await ended;
    return { painted: painted - begin, ready: ready - begin };
  };
  try {
    // The very first start prepares things for all later ones, so it doesn't count.
    await start();
    const ours: { painted: number; ready: number }[] = [];
    const empty: number[] = [];
    for (let round = 0; round < STARTS; round++) {
      ours.push(await start());
      empty.push(await emptyPaint(folder, screen === undefined));
    }
    const peer = median(empty);
    const against = (name: string, times: number[]) =>
      ({ name, ours: median(times), peer, unit: 'ms', higherIsBetter: false, ratio: median(times) / peer }) as const;
    return [
      against(
        'First paint of the app, against an empty window',
        ours.map(({ painted }) => painted),
      ),
      against(
        'The app ready for its user, against an empty window',
        ours.map(({ ready }) => ready),
      ),
    ];
  } finally {
    await server.close();
    screen?.close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  }
}

/** Gives the moment at which the page said that it is ready, in milliseconds since 1970. */
const READY = `new Promise((resolve) => new PerformanceObserver((list) => {
  const [mark] = list.getEntriesByName('tivora-ui-ready');
  if (mark) resolve(performance.timeOrigin + mark.startTime);
}).observe({ type: 'mark', buffered: true }))`;

async function mainPage(port: string): Promise<Page | undefined> {
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port.split('\n')[0]}`);
  const pages = browser.contexts().flatMap((context) => context.pages());
  return pages.find((page) => page.url().includes('/desktop/ui/'));
}
