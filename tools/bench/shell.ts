// The app's windows: how soon the first one shows its page, how fast a call and a whole state travel.
// The peer of the start is an empty window of the same browser. Traffic has no peer: it has limits.
import { spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { createShell } from '../../platform/shell/chromium.ts';
import { connectDevTools } from '../../platform/shell/devtools-pipe.ts';
import { findBrowser } from '../../platform/shell/find-browser.ts';
import { sandboxFlags } from '../../platform/shell/launch.ts';
import type { Shell, ShellWindow } from '../../platform/shell/shell.ts';
import { openTestScreen } from '../../platform/shell/test-screen.ts';
import { type BenchResult, median } from './result.ts';

const STARTS = 9;
const CALLS = 1000;
const PUSHES = 30;
const WINDOWS = 5;
const CALL_LIMIT = 2;
const PUSH_LIMIT = 60;

/** Gives the moment of the first paint, in milliseconds since 1970. */
export const PAINTED = `new Promise((resolve) => new PerformanceObserver((list) => {
  const [paint] = list.getEntriesByName('first-contentful-paint');
  if (paint) resolve(performance.timeOrigin + paint.startTime);
}).observe({ type: 'paint', buffered: true }))`;

const PAGE = `<!doctype html><title>Benchmark</title><p>Here<script>
${PAINTED}.then((moment) => shell.invoke('painted', moment));
shell.on('state', ({ rooms }) => {
  document.querySelector('p').textContent = rooms.map(({ title }) => title).join('\\n');
  // The next frame begins when this one is on the screen.
  requestAnimationFrame(() => requestAnimationFrame(() => shell.invoke('drawn')));
});
shell.on('call', async (count) => {
  const times = [];
  for (let i = 0; i < count; i++) {
    const start = performance.now();
    await shell.invoke('echo', 'x'.repeat(1000));
    times.push(performance.now() - start);
  }
  shell.invoke('called', times);
});</script>`;

export const now = () => performance.timeOrigin + performance.now();

async function start(dataDir: string, headless: boolean): Promise<{ shell: Shell; waitForCalls: WaitForCalls }> {
  const shell = await createShell({
    dataDir,
    headless,
    withWindow: true,
    preload: '',
    serve: () => ({ body: PAGE, headers: { 'Content-Type': 'text/html' } }),
  });
  return { shell, waitForCalls: listen(shell) };
}

type WaitForCalls = (channel: string, times?: number) => Promise<unknown>;

/** Waits until pages have called the channel that often. */
function listen(shell: Shell): WaitForCalls {
  let awaitedCall = { channel: '', times: 0, done: (_: unknown) => {} };
  for (const channel of ['painted', 'drawn', 'called']) {
    shell.handle(channel, (_, value) => {
      if (awaitedCall.channel === channel && --awaitedCall.times === 0) awaitedCall.done(value);
    });
  }
  shell.handle('echo', (_, value) => value);
  return (channel, times = 1) =>
    new Promise((done) => {
      awaitedCall = { channel, times, done };
    });
}

async function ourPaint(dataDir: string, headless: boolean): Promise<number> {
  const begin = now();
  const { shell, waitForCalls } = await start(dataDir, headless);
  const painted = waitForCalls('painted');
  await shell.open({ path: '/' });
  const moment = (await painted) as number;
  await shell.quit();
  return moment - begin;
}

export async function emptyPaint(dataDir: string, headless: boolean): Promise<number> {
  const begin = now();
  const how = headless ? ['--headless=new'] : ['--test-type', '--ozone-platform=x11'];
  const flags = [`--user-data-dir=${join(dataDir, 'empty')}`, '--no-first-run', '--remote-debugging-pipe'];
  const child = spawn(findBrowser(), [...sandboxFlags(), ...how, ...flags, '--app=data:text/html,<p>Here'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
  });
  const ended = new Promise((resolve) => child.once('exit', resolve));
  const devtools = connectDevTools(child.stdio[3] as Writable, child.stdio[4] as Readable);
  const found = new Promise<string>((resolve) => {
    devtools.on('Target.targetInfoChanged', ({ targetInfo }) => isPage(targetInfo) && resolve(targetInfo.targetId));
    devtools.on('Target.targetCreated', ({ targetInfo }) => isPage(targetInfo) && resolve(targetInfo.targetId));
  });
  await devtools.send('Target.setDiscoverTargets', { discover: true });
  const { sessionId } = await devtools.send('Target.attachToTarget', { targetId: await found, flatten: true });
  const question = { expression: PAINTED, awaitPromise: true, returnByValue: true };
  const ask = () => devtools.send('Runtime.evaluate', question, sessionId);
  // The first question may still reach the empty document that every page begins with.
  const { result } = await ask().catch(ask);
  await devtools.send('Browser.close');
  await ended;
  return result.value - begin;
}
const isPage = ({ type, url }: { type?: string; url?: string }) => type === 'page' && url?.startsWith('data:');

/** A state of 185 KB, as an app with many rooms has it. */
const state = (revision: number) => ({
  revision,
  rooms: Array.from({ length: 650 }, (_, id) => ({
    id: `room-${id}`,
    title: `Ein Raum über "Höhenwege" ${id}`,
    url: `https://www.example.org/artikel/${id}?seite=2`,
    count: id % 7,
    unread: 0,
    messages: [{ from: 'Jörg', text: 'Weiß jemand, ob der Weg schon offen ist?', at: 1_790_000_000_000 + id }],
  })),
});

async function pushes(
  windows: readonly ShellWindow[],
  waitForCalls: WaitForCalls,
  payload: (round: number) => unknown,
) {
  const times: number[] = [];
  for (let round = 0; round < PUSHES; round++) {
    const value = payload(round);
    const drawn = waitForCalls('drawn', windows.length);
    const begin = performance.now();
    for (const window of windows) window.send('state', value);
    await drawn;
    times.push(performance.now() - begin);
  }
  return median(times);
}

export async function run(): Promise<BenchResult[]> {
  const screen = await openTestScreen();
  const headless = screen === undefined;
  const dataDir = mkdtempSync(join(tmpdir(), 'shell-bench-'));
  const against = (name: string, ours: number, peer: number) =>
    ({ name, ours, peer, unit: 'ms', higherIsBetter: false, ratio: ours / peer }) satisfies BenchResult;
  try {
    const ours: number[] = [];
    const empty: number[] = [];
    for (let round = 0; round < STARTS; round++) {
      ours.push(await ourPaint(dataDir, headless));
      empty.push(await emptyPaint(dataDir, headless));
    }

    const { shell, waitForCalls } = await start(dataDir, headless);
    const painted = waitForCalls('painted', WINDOWS);
    const windows = await Promise.all(Array.from({ length: WINDOWS }, () => shell.open({ path: '/' })));
    await painted;
    const called = waitForCalls('called');
    windows[0]?.send('call', CALLS);
    const call = median((await called) as number[]);
    const changed = await pushes(windows, waitForCalls, state);
    const same = state(0);
    const unchanged = await pushes(windows, waitForCalls, () => same);
    await shell.quit();
    return [
      against('First paint, against an empty window', median(ours), median(empty)),
      against('Call of 1 KB from page to main process and back, against its limit', call, CALL_LIMIT),
      against(`State of 185 KB in ${WINDOWS} windows, against its limit`, changed, PUSH_LIMIT),
      against(`Unchanged state in ${WINDOWS} windows, against a changed one`, unchanged, changed),
    ];
  } finally {
    screen?.close();
    rmSync(dataDir, { recursive: true, force: true, maxRetries: 5 });
  }
}
