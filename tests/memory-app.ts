// Whole apps with windows that exist only in memory: the real start, settings, chats and server, and no browser.
// Two of them talk to each other in a tenth of a second.
import type { TestContext } from 'node:test';
import { asItWas } from '../app/desktop/startup/as-it-was.ts';
import { realEnvironment } from '../app/desktop/startup/environment.ts';
import type { Failures } from '../app/desktop/startup/failures.ts';
import { start } from '../app/desktop/startup/start.ts';
import { startOptions } from '../app/desktop/startup/start-options.ts';
import type { LaunchInstaller } from '../app/desktop/updates/handoff.ts';
import { createRelay } from '../app/server/relay.ts';
import type { AppState } from '../app/shared/app-state.ts';
import type { RequestName, Requests } from '../app/shared/requests.ts';
import type { Box } from '../platform/shell/box.ts';
import { createRecordingShell, type RecordedWindow, type RecordingShell } from '../platform/shell/recording.ts';
import type { ShellOptions } from '../platform/shell/shell.ts';
import { openSystem, withoutDesktop } from '../platform/system/open-system.ts';
import type { Secrets } from '../platform/system/system.ts';
import { type Timers, timers } from '../platform/time/timers.ts';
import { type ProductServer, startProductServer } from '../product-server/server.ts';
import { temporary } from './temporary.ts';
import { until } from './waiting.ts';

export interface MemoryApp {
  readonly dataDir: string;
  /** The browser of this moment, and the main window in it. Nothing when the start failed. */
  readonly shell: RecordingShell | undefined;
  readonly window: RecordedWindow;
  /** A request as the main window's page makes it. */
  call<Name extends RequestName>(name: Name, value?: Requests[Name]['in']): Promise<Requests[Name]['out']>;
  state(): Promise<AppState>;
  /** The text of that page, as its browser would get it now. */
  html(): Promise<string>;
  /** What is looked for in the state, once it is there. */
  until<T>(find: (state: AppState) => T | undefined | false): Promise<T>;
  /** The code with which the app ended. */
  readonly ended: Promise<number>;
  /** What it told before it could show a window, or after it could any longer. */
  readonly told: readonly string[];
  /** The addresses that it opened in the user's browser. */
  readonly opened: readonly string[];
  /** With which arguments it started itself anew. */
  readonly restarts: readonly (readonly string[])[];
  /** Lets something fail that nobody catches. */
  readonly failures: Failures;
  /** Starts the app while it runs already. */
  startAgain(args: readonly string[]): void;
  /** The orderly end. */
  quit(): Promise<number>;
}

export interface MemoryOptions {
  /** Makes it an installation that updates itself: this takes over. */
  readonly launchInstaller?: LaunchInstaller;
  readonly server: ProductServer;
  /** A profile that is there already, such as that of an app that has ended. */
  readonly dataDir?: string;
  readonly name?: string;
  /** The secret storage of a start with a desktop. */
  readonly secrets?: Secrets;
  readonly args?: readonly string[];
  /** Another installation's pages. */
  readonly pages?: string;
  /** The builds of the browser extension that the app brings along. */
  readonly extensions?: string;
}

const INSTALLATION = { installed: true, starter: '/Tivora.exe', worker: '/worker', runner: 'mono' } as const;

/** Timers for which only a moment passes between two requests to the server. */
const hurried: Timers = {
  after: (milliseconds, run) => timers.after(milliseconds / 100, run),
  every: (milliseconds, run) => timers.every(milliseconds / 100, run),
};

/** The real server, and beside it web sites that have every page. */
export async function openServer(t: TestContext, ...sites: readonly string[]): Promise<ProductServer> {
  const answer = () => ({ body: 'A page', headers: { 'Content-Type': 'text/html' } });
  const options = { dataDir: temporary(), sites: Object.fromEntries(sites.map((host) => [host, answer])) };
  const server = await startProductServer(options);
  t.after(server.close);
  return server;
}

const desktop = openSystem();

export async function openApp(t: TestContext, options: MemoryOptions): Promise<MemoryApp> {
  const { server, name, args = [], dataDir = temporary(), pages = '', extensions = '', launchInstaller } = options;
  const told: string[] = [];
  const opened: string[] = [];
  const restarts: (readonly string[])[] = [];
  let shell: RecordingShell | undefined;
  let failures: Failures | undefined;
  let serve: ShellOptions['serve'] = () => ({ status: 404 });
  let startAgain = (_args: readonly string[]) => {};
  const { promise: ended, resolve: exit } = Promise.withResolvers<number>();
  const realSystem = await desktop;
  const startParts = {
    options: asItWas(startOptions([...args, '--headless', '--bridge-port=0', '--relay-port=0']), dataDir),
    // An app in a test is no part of anybody's desktop.
    system: {
      ...withoutDesktop(realSystem, dataDir),
      ...(options.secrets && { secrets: options.secrets }),
      folders: () => ({ ...realSystem.folders(), downloads: dataDir }),
      async loginItem() {},
      async handleLinks() {},
    },
    systemLanguage: 'de',
    dataDir,
    preview: undefined,
    async showBox({ text }: Box) {
      told.push(text);
      return undefined;
    },
    onSecondStart(react: typeof startAgain) {
      startAgain = react;
    },
  } as const;
  await start(startParts, {
    ...realEnvironment,
    ...(launchInstaller && { launchInstaller }),
    program: {
      ...realEnvironment.program,
      ...(launchInstaller && INSTALLATION),
      pages,
      ...(extensions ? { extensions } : {}),
    },
    clock: hurried,
    // The relay runs without its thread, which takes longer to come up than all the rest.
    openRelay: createRelay,
    usersBrowser: () => ({ knows: () => true, open: async (url) => void opened.push(url), close: async () => {} }),
    mapping: () => server.mapping,
    async openShell(how) {
      shell = createRecordingShell();
      ({ serve } = how);
      return shell;
    },
    exit,
    relaunch: (next) => void restarts.push(next),
    onSignal() {},
    onFailure(given) {
      failures = given;
    },
  });

  const app: MemoryApp = {
    dataDir,
    ended,
    told,
    opened,
    restarts,
    get failures() {
      return failures as Failures;
    },
    get shell() {
      return shell;
    },
    get window() {
      const main = shell?.windows.findLast(({ path, closed }) => !closed && /index\.html(?!.*surface=)/.test(path));
      if (!main) throw new Error('No main window');
      return main;
    },
    async call(request, value) {
      return shell?.call(app.window, request, value);
    },
    state: () => app.call('state'),
    async html() {
      const url = new URL('/desktop/ui/index.html', shell?.origin);
      const reply = await serve({ url, method: 'GET', headers: {}, mainFrame: true, document: true, shown: false });
      return 'from' in reply ? '' : Buffer.from(reply.body ?? '').toString();
    },
    until: (find) => until(async () => find(await app.state())),
    startAgain: (args) => startAgain(args),
    quit() {
      startAgain(['--quit-for-update']);
      return ended;
    },
  };
  t.after(app.quit);
  if (shell?.windows.length) await app.call('ui-ready');
  if (name) {
    const { config } = await app.state();
    await app.call('save-settings', { ...config, excluded: '', name });
  }
  return app;
}

/** Somebody comes or goes: gives the answer, once the window has its new page. */
export async function through<Reply>(app: MemoryApp, act: () => Promise<Reply>): Promise<Reply> {
  const pages = app.window.loaded.length;
  const reply = await act();
  await until(() => app.window.loaded.length > pages);
  await app.call('ui-ready');
  return reply;
}
