// The browsers that people have, and how one of them is started with a page.
import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { posix, win32 } from 'node:path';
import { macPrograms } from './mac-applications.ts';
import { outsideAddress } from './outside-address.ts';

interface Names {
  /** Where its program lies. */
  readonly windows: string;
  /** The application, and its program where that is called otherwise. */
  readonly mac: readonly [string, string?];
  /** What its program may be called on the path. */
  readonly names: readonly string[];
}

const BROWSERS: Readonly<Record<string, Names>> = {
  chrome: {
    windows: 'Google\\Chrome\\Application\\chrome.exe',
    mac: ['Google Chrome'],
    names: ['google-chrome', 'google-chrome-stable', 'chromium', 'chromium-browser'],
  },
  brave: {
    windows: 'BraveSoftware\\Brave-Browser\\Application\\brave.exe',
    mac: ['Brave Browser'],
    names: ['brave-browser', 'brave-browser-stable', 'brave'],
  },
  edge: {
    windows: 'Microsoft\\Edge\\Application\\msedge.exe',
    mac: ['Microsoft Edge'],
    names: ['microsoft-edge', 'microsoft-edge-stable'],
  },
  firefox: {
    windows: 'Mozilla Firefox\\firefox.exe',
    mac: ['Firefox', 'firefox'],
    names: ['firefox', 'firefox-esr'],
  },
};

interface Place {
  readonly platform?: NodeJS.Platform;
  readonly environment?: NodeJS.ProcessEnv;
  exists?(path: string): boolean;
}

/** The program of an installed browser, by our name for it. */
export function browserExecutable(
  id: string,
  { platform = process.platform, environment = process.env, exists = existsSync }: Place = {},
): string | undefined {
  const browser = Object.hasOwn(BROWSERS, id) ? BROWSERS[id] : undefined;
  if (!browser) return undefined;
  const onWindows = platform === 'win32';
  const { join, isAbsolute } = onWindows ? win32 : posix;
  const folders = onWindows
    ? [environment.LOCALAPPDATA, environment.ProgramFiles, environment['ProgramFiles(x86)']]
    : (environment.PATH ?? '').split(':');
  const programs = onWindows ? [browser.windows] : browser.names;
  const applications = platform === 'darwin' ? macPrograms(environment.HOME ?? '/', ...browser.mac) : [];
  return folders
    .filter((folder) => folder && isAbsolute(folder))
    .flatMap((folder) => programs.map((program) => join(String(folder), program)))
    .concat(applications)
    .find((path) => exists(path));
}

/** Waits until the program runs. It is told nothing but the address, which no shell reads. */
export function startBrowser(program: string, address: string): Promise<void> {
  return new Promise((done, fail) => {
    const child = spawn(program, [outsideAddress(address)], { shell: false, detached: true, stdio: 'ignore' });
    child.once('error', fail);
    child.once('spawn', () => {
      child.unref();
      done();
    });
  });
}
