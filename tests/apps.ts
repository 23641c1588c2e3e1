// Whole apps with windows that exist only in memory: the real start, settings, chats and server, and no browser.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { start } from '../app/desktop/startup/start.ts';
import { startOptions } from '../app/desktop/startup/start-options.ts';
import type { AppState } from '../app/shared/app-state.ts';
import type { RequestName, Requests } from '../app/shared/requests.ts';
import type { HostMapping } from '../platform/network/host-mapping.ts';
import { createRecordingShell, type RecordedWindow, type RecordingShell } from '../platform/shell/recording.ts';
import { openSystem, withoutDesktop } from '../platform/system/open-system.ts';
import type { System } from '../platform/system/system.ts';
import { until } from './waiting.ts';

export interface App {
  readonly dataDir: string;
  /** The browser of this moment. */
  readonly shell: RecordingShell;
  /** The main window. */
  readonly window: RecordedWindow;
  /** A request as the main window's page makes it. */
  call<Name extends RequestName>(name: Name, value?: Requests[Name]['in']): Promise<Requests[Name]['out']>;
  state(): Promise<AppState>;
  /** Once what is looked for stands in the state. */
  until<T>(find: (state: AppState) => T | undefined | false): Promise<T>;
  /** The code with which the app ended. */
  readonly ended: Promise<number>;
  /** The orderly end. */
  quit(): Promise<number>;
}

export interface AppOptions {
  readonly mapping?: HostMapping;
  readonly dataDir?: string;
  readonly args?: readonly string[];
  /** In place of what the operating system does. */
  readonly system?: Partial<System>;
}

const running = openSystem();

export async function openApp({ mapping, args = [], ...options }: AppOptions = {}): Promise<App> {
  const dataDir = options.dataDir ?? mkdtempSync(join(tmpdir(), 'app-'));
  const shells: RecordingShell[] = [];
  let end = (_code: number) => {};
  const ended = new Promise<number>((done) => {
    end = done;
  });
  let again = (_args: readonly string[]) => {};
  await start(
    {
      options: startOptions(['--headless', '--bridge-port=0', '--relay-port=0', ...args]),
      system: { ...withoutDesktop(await running, dataDir), ...options.system },
      systemLanguage: 'de',
      dataDir,
      preview: undefined,
      showBox: async () => undefined,
      onSecondStart: (react) => {
        again = react;
      },
    },
    {
      async openShell() {
        const shell = createRecordingShell();
        shells.push(shell);
        return shell;
      },
      mapping: () => mapping,
      relaunch() {},
      exit: end,
      onSignal() {},
    },
  );
  const shell = () => shells.at(-1) as RecordingShell;
  const window = () => shell().windows.find(({ path }) => !path.includes('surface=')) as RecordedWindow;
  const app: App = {
    dataDir,
    get shell() {
      return shell();
    },
    get window() {
      return window();
    },
    call: (name, value) => shell().call(window(), name, value) as never,
    state: () => app.call('state'),
    until: (find) => until(async () => find(await app.state())),
    ended,
    quit() {
      again(['--quit-for-update']);
      return ended;
    },
  };
  await app.call('ui-ready');
  return app;
}

export const removeProfile = (dataDir: string): void =>
  rmSync(dataDir, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
