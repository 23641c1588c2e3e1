// Starts the whole app in a profile of its own, and takes hold of its windows.
import { type ChildProcess, spawn } from 'node:child_process';
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import type {} from '../app/desktop/ui/ground/bridge.ts';
import type { AppState } from '../app/shared/app-state.ts';
import type { RequestName } from '../app/shared/requests.ts';
import type { HostMapping } from '../platform/network/host-mapping.ts';
import { pages } from './built-pages.ts';
import { patient, until } from './waiting.ts';

export interface RunningApp {
  readonly dataDir: string;
  /** The main window's page. */
  readonly page: Page;
  /** The page of a window of its own, once it is there. */
  window(surface: string): Promise<Page>;
  /** Lets the app believe that the machine slept, and woke at the end. */
  sleep(meanwhile: () => Promise<void>): Promise<void>;
  /** Ends the app as if the power went out. */
  kill(): Promise<void>;
  /** The orderly end. */
  quit(): Promise<void>;
}

/** A request as the window's own page makes it. */
export const call = (page: Page, name: RequestName, value?: unknown): Promise<unknown> =>
  page.evaluate(([what, with_]) => window.Tivora.call(what as string, with_), [name, value]);
export const state = (page: Page): Promise<AppState> => call(page, 'state') as Promise<AppState>;
/**
 * Waits for the page of this member, or of a guest. The last page shows their name for a moment, too, and then goes
 * with all that was done in it; but it gets no state any more.
 */
export const isReadBy = (page: Page, username?: string): Promise<unknown> =>
  until(async () => {
    const now = await state(page).catch(() => undefined);
    return now && now.account?.username === username;
  });

export interface StartOptions {
  readonly dataDir: string;
  readonly mapping?: HostMapping;
  readonly args?: readonly string[];
  readonly language?: string;
  /** With real windows on the screen that `DISPLAY` names. */
  readonly screen?: boolean;
  /** A folder with programs that come before the system's own. */
  readonly programs?: string;
  /** Another installation's pages. */
  readonly pages?: string;
}

const portFile = (dataDir: string) => join(dataDir, 'DevToolsActivePort');
function portOf(dataDir: string): string | undefined {
  try {
    return readFileSync(portFile(dataDir), 'utf8').split('\n')[0];
  } catch {
    // The file comes and goes with the browser.
    return undefined;
  }
}
/** To be called between two browsers, so that nobody looks for the last one. */
export const forgetBrowser = (dataDir: string): void => rmSync(portFile(dataDir), { force: true });

/** The bare process; a second start ends by itself. */
export async function runApp(options: StartOptions): Promise<{ child: ChildProcess; ended: Promise<number | null> }> {
  const { dataDir, mapping, args = [], language = 'de' } = options;
  const hosts = join(dataDir, 'hosts.json');
  if (mapping) writeFileSync(hosts, JSON.stringify(mapping));
  const how = options.screen ? [] : ['--headless'];
  // Several apps run beside each other here, and maybe one that somebody uses.
  const ports = ['remote-debugging-port', 'bridge-port', 'relay-port']
    .filter((name) => !args.some((arg) => arg.startsWith(`--${name}=`)))
    .map((name) => `--${name}=0`);
  const child = spawn(process.execPath, ['app/desktop/main.ts', ...how, ...ports, ...args], {
    stdio: ['ignore', 'inherit', 'inherit'],
    env: {
      ...process.env,
      TIVORA_DATA_DIR: dataDir,
      TIVORA_PAGES: options.pages ?? (await pages()),
      LANGUAGE: language,
      PATH: [options.programs, process.env.PATH].filter(Boolean).join(':'),
      ...(mapping ? { TIVORA_HOSTS: hosts } : {}),
    },
  });
  return { child, ended: new Promise((done) => child.once('exit', done)) };
}

export async function startApp(options: StartOptions): Promise<RunningApp> {
  const { dataDir } = options;
  forgetBrowser(dataDir);
  const { child } = await runApp(options);
  const page = await connect(dataDir).catch((error) => {
    // Nobody else would end this process, and the test would wait for it.
    child.kill('SIGKILL');
    throw error;
  });
  return {
    dataDir,
    page,
    window: (surface) =>
      until(() =>
        page
          .context()
          .pages()
          .find((other) => other.url().includes(`surface=${surface}`)),
      ),
    async sleep(meanwhile) {
      child.kill('SIGSTOP');
      await meanwhile().finally(() => child.kill('SIGCONT'));
    },
    kill: () => end(child, 'SIGKILL'),
    quit: () => end(child, 'SIGTERM'),
  };
}

/** The main window in the browser that runs for this profile at the moment. */
export const connect = (dataDir: string): Promise<Page> =>
  until(async () => {
    const port = portOf(dataDir);
    if (!port) return undefined;
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`).catch(() => undefined);
    return browser && patient(await until(() => mainPage(browser)));
  });

const mainPage = (browser: Browser) =>
  browser
    .contexts()
    .flatMap((context) => context.pages())
    .find((page) => page.url().includes('/desktop/ui/index.html') && !page.url().includes('surface='));

export async function end(child: ChildProcess, signal: NodeJS.Signals): Promise<void> {
  if (child.exitCode !== null || child.signalCode) return;
  const ended = new Promise((done) => child.once('exit', done));
  child.kill(signal);
  await ended;
}
