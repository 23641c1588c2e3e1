// The real app beside browsers that report so many tabs, and what its processes work.
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { startProductServer } from '../../../product-server/server.ts';
import { call, connect, runApp, state } from '../../../tests/app.ts';
import { freePort } from '../../../tests/meeting.ts';
import { dial } from '../../../tests/scripted-browser.ts';
import { until } from '../../../tests/waiting.ts';

/** An extension reports no more tabs than this. */
const MOST = 500;
/** How long one of the kernel's ticks of processor time is, in milliseconds. */
const TICK = 10;

export const pause = (milliseconds: number): Promise<void> => new Promise((done) => setTimeout(done, milliseconds));

export interface AppWithTabs {
  readonly page: Page;
  /** The main process's number. The browser's processes stand below it. */
  readonly pid: number;
  /** Gives one of the tabs another title. */
  rename(title: string): void;
  close(): Promise<void>;
}

/** A tab as the extension sends it. */
const tab = (browser: number, id: number) => ({
  id,
  url: `https://www.seite${id % 50}.example/artikel/${browser}/${id}`,
  title: `Ein Artikel über Höhenwege ${browser}-${id}`,
  active: id === 0,
  visible: true,
  privacyRestricted: false,
});

export async function startWithTabs(tabs: number): Promise<AppWithTabs> {
  const folder = mkdtempSync(join(tmpdir(), 'tabs-bench-'));
  const server = await startProductServer({ dataDir: join(folder, 'server') });
  const port = await freePort();
  const dataDir = join(folder, 'profile');
  mkdirSync(dataDir);
  const { child, ended } = await runApp({ dataDir, mapping: server.mapping, args: [`--bridge-port=${port}`] });
  const close = async () => {
    child.kill();
    await ended;
    await server.close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  };
  try {
    const page = await connect(dataDir);
    await until(async () => (await state(page)).bridgeReady);
    const { code: token } = (await call(page, 'pairing-code')) as { code: string };
    const lists = Array.from({ length: Math.ceil(tabs / MOST) }, (_, browser) =>
      Array.from({ length: Math.min(tabs, MOST) }, (_, id) => tab(browser, id)),
    );
    const browsers = await Promise.all(lists.map(() => dial({ port, token })));
    for (const [place, browser] of browsers.entries()) browser.report(lists[place] ?? []);
    // The last row of each browser is there, however far below it stands.
    const last = page.locator(`[data-tab="${Math.min(tabs, MOST) - 1}"]`);
    await until(async () => (await last.count()) === lists.length);
    // The app has other work until the chats have their rooms.
    await pause(3000);
    const rename = (title: string) =>
      browsers[0]?.report((lists[0] ?? []).map((each) => (each.id === 3 ? { ...each, title } : each)));
    return { page, pid: child.pid as number, rename, close };
  } catch (error) {
    await close();
    throw error;
  }
}

/** The time that a process and all below it have worked, or it alone, in milliseconds. Only Linux tells it. */
export function processorTime(root: number, alone = false, timeOf = inTicks): number {
  const processes = readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .flatMap((pid) => {
      try {
        const fields = fieldsOf(pid);
        return [{ pid: Number(pid), parent: fields[1] ?? 0, time: timeOf(pid, fields) }];
      } catch {
        // The process has ended meanwhile.
        return [];
      }
    });
  const below = (pid: number): number =>
    processes.filter(({ parent }) => parent === pid).reduce((all, child) => all + child.time + below(child.pid), 0);
  return (alone ? 0 : below(root)) + (processes.find(({ pid }) => pid === root)?.time ?? 0);
}

const fieldsOf = (pid: string) =>
  readFileSync(`/proc/${pid}/stat`, 'utf8')
    .replace(/^.*\) /s, '')
    .split(' ')
    .map(Number);

const inTicks = (_: string, fields: readonly number[]) => ((fields[11] ?? 0) + (fields[12] ?? 0)) * TICK;

/** Exact times, but without those of threads that have ended: of use for short moments only. */
export const exactly = (pid: string): number =>
  readdirSync(`/proc/${pid}/task`).reduce(
    (sum, task) => sum + Number.parseInt(readFileSync(`/proc/${pid}/task/${task}/schedstat`, 'utf8'), 10) / 1e6,
    0,
  );

/** What a process holds in memory. Only Linux tells it. */
export const megabytes = (pid: number): number =>
  (Number(/^VmRSS:\s+(\d+)/m.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))?.[1]) * 1024) / 1e6;
