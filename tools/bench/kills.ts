// The app, its browser and the product server, killed in turn at random moments while somebody writes and changes
// settings. Whatever was answered has to be there afterwards. `KILLS` says how many there are.
import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { call, connect, forgetBrowser, startApp, state } from '../../tests/app.ts';
import { freePort } from '../../tests/meeting.ts';
import { until } from '../../tests/waiting.ts';
import type { BenchResult } from './result.ts';
import { pause } from './tabs/app.ts';

const KILLS = Number(process.env.KILLS ?? 12);
const SETTING = 'inbox-filter';
/** A room keeps 300 messages, and its server a few more than were answered. */
const KEPT = 200;

/** The main process of the browser that runs for this profile. */
function browserOf(dataDir: string): number {
  const lines = execFileSync('ps', ['-eo', 'pid=,args='], { encoding: 'utf8' }).split('\n');
  return Number.parseInt(lines.find((line) => line.includes(dataDir) && !line.includes('--type=')) ?? '', 10);
}

async function startServer(dataDir: string, port: number): Promise<ChildProcess> {
  const server = spawn(process.execPath, ['product-server/main.ts', '--data', dataDir, '--port', `${port}`], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  await once(server.stdout, 'data');
  return server;
}

export async function run(): Promise<BenchResult[]> {
  if (process.platform !== 'linux') return [];
  const folder = mkdtempSync(join(tmpdir(), 'kills-'));
  const [dataDir, dataOfServer] = [join(folder, 'profile'), join(folder, 'server')];
  mkdirSync(dataDir);
  const port = await freePort();
  let server = await startServer(dataOfServer, port);
  const mapping = JSON.parse(readFileSync(join(dataOfServer, 'hosts.json'), 'utf8'));
  let app = await startApp({ dataDir, mapping });
  let { page } = app;
  const confirmedTexts: string[] = [];
  let [lastSetting, lostCount] = [0, 0];

  /** Writes and changes settings until something is killed, or an answer fails because of that. */
  async function work(on: Page, killed: AbortSignal): Promise<void> {
    const { profileKey: profile } = await state(on);
    const write = async () => {
      for (let count = 0; !killed.aborted; count++) {
        const text = `${confirmedTexts.length} ${count} ${Math.random()}`;
        const { ok } = await call(on, 'send-community-message', text).then((reply) => reply as { ok: boolean });
        if (ok) confirmedTexts.push(text);
        else await pause(50);
      }
    };
    const change = async () => {
      while (!killed.aborted) {
        const value = `${lastSetting + 1}`;
        const reply = (await call(on, 'set-preference', { profile, key: SETTING, value })) as { ok: boolean };
        if (reply.ok) lastSetting++;
      }
    };
    await Promise.allSettled([write(), change()]);
  }

  /** What is missing once the app is connected again. */
  async function countMissing(): Promise<number> {
    const look = async () => {
      const { globalChat, rendererPrefs } = await state(page);
      const texts = new Set(globalChat.messages.map(({ text }) => text));
      const gone = confirmedTexts.slice(-KEPT).filter((text) => !texts.has(text)).length;
      return gone + Math.max(0, lastSetting - Number(rendererPrefs[SETTING] ?? 0));
    };
    await until(async () => (await look()) === 0).catch(() => {});
    return look();
  }

  try {
    for (let kill = 0; kill < KILLS; kill++) {
      await until(async () => (await state(page)).connected);
      const killed = new AbortController();
      const working = work(page, killed.signal);
      await pause(100 + Math.random() * 1500);
      if (kill % 3 === 0) {
        await app.kill();
        killed.abort();
        app = await startApp({ dataDir, mapping });
        ({ page } = app);
      } else if (kill % 3 === 1) {
        const browser = browserOf(dataDir);
        forgetBrowser(dataDir);
        process.kill(browser, 'SIGKILL');
        killed.abort();
        page = await connect(dataDir);
      } else {
        const ended = once(server, 'exit');
        server.kill('SIGKILL');
        killed.abort();
        await ended;
        server = await startServer(dataOfServer, port);
      }
      await working;
      lostCount += await countMissing();
    }
  } finally {
    await app.quit();
    server.kill();
    await once(server, 'exit');
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  }
  const name = `Lost of ${confirmedTexts.length} messages and ${lastSetting} settings with ${KILLS} kills`;
  return [
    {
      name,
      ours: lostCount,
      peer: 0,
      isLimit: true,
      unit: 'answers',
      higherIsBetter: false,
      ratio: lostCount ? Infinity : 0,
    },
  ];
}
