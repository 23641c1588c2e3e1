// Linux desktops, through what they agree on: xdg-utils, small files for start and links, the notification service.
import { spawn } from 'node:child_process';
import { readFileSync, realpathSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { browserExecutable, startBrowser } from './browsers.ts';
import { firstInstance } from './first-instance.ts';
import { keyringSecrets } from './key-secrets.ts';
import { removeDesktopEntry, writeDesktopEntry } from './linux/desktop-entry.ts';
import { instanceCalls } from './linux/instance-lock.ts';
import { createNotify } from './linux/notices.ts';
import { outsideAddress } from './outside-address.ts';
import { ownCommand } from './relaunch.ts';
import { createResume } from './resume.ts';
import { run } from './run.ts';
import type { System } from './system.ts';

/** Milliseconds. A browser that is started in the foreground never ends: what still runs after that has worked. */
const OPENED = 2000;

/** Linux, and macOS, which shares the secrets, the lock and the folders: what it lacks stands in `can`. */
export function linuxSystem(environment: NodeJS.ProcessEnv = process.env): System {
  const mac = process.platform === 'darwin';
  const home = environment.HOME || homedir();
  const appData = realFolder(
    environment.XDG_CONFIG_HOME || join(home, mac ? 'Library/Application Support' : '.config'),
  );
  const programs = join(environment.XDG_DATA_HOME || join(home, '.local/share'), 'applications');
  const open = (target: string) => openWith(mac ? 'open' : 'xdg-open', target, environment);
  return {
    platform: mac ? 'darwin' : 'linux',
    can: { tray: false, loginItem: !mac },
    secrets: keyringSecrets(),
    firstInstance: (dataDir, args, onArgs) => firstInstance(dataDir, args, onArgs, instanceCalls),
    onResume: createResume().on,
    languages: () => preferredLanguages(environment),
    folders: () => ({ appData, home, downloads: downloadsFolder(home, appData), temporary: tmpdir() }),
    openExternal: async (url) => open(outsideAddress(url)),
    openPath: open,
    browserExecutable: (id) => browserExecutable(id, { environment }),
    startBrowser,
    showInFolder: (path) => open(dirname(path)),
    notify: createNotify(environment),
    tray: () => null,
    async loginItem({ name, on, args }) {
      const file = join(appData, 'autostart', `${name}.desktop`);
      if (mac || !on) removeDesktopEntry(file);
      else writeDesktopEntry(file, { name, command: [...ownCommand(), ...args] });
    },
    async handleLinks(scheme, name) {
      if (mac) return;
      const entry = `${scheme}-links.desktop`;
      const lines = ['NoDisplay=true', `MimeType=x-scheme-handler/${scheme};`];
      writeDesktopEntry(join(programs, entry), { name, command: [...ownCommand(), '--'], placeholder: '%u', lines });
      await run('xdg-mime', ['default', entry, `x-scheme-handler/${scheme}`], { timeout: 10_000, env: environment });
    },
  };
}

/** Many people keep this folder elsewhere and link to it, but profiles are looked for without following links. */
function realFolder(path: string): string {
  try {
    return realpathSync(path);
  } catch {
    return path;
  }
}

/** "de_DE.UTF-8" is "de-DE" everywhere else. */
export function preferredLanguages({ LANGUAGE, LC_ALL, LC_MESSAGES, LANG }: NodeJS.ProcessEnv): string[] {
  const list = [...(LANGUAGE ?? '').split(':'), LC_ALL, LC_MESSAGES, LANG];
  return list
    .filter((entry) => entry && !/^(?:C|POSIX)\b/.test(entry))
    .map((entry) => String(entry).replace(/\..*/, '').replace('_', '-'));
}

/** The downloads folder is named in the user's language; the desktop notes the name in a file. */
function downloadsFolder(home: string, config: string): string {
  try {
    const text = readFileSync(join(config, 'user-dirs.dirs'), 'utf8');
    const folder = /^XDG_DOWNLOAD_DIR="(.+)"$/m.exec(text)?.[1]?.replace('$HOME', home);
    if (folder?.startsWith('/')) return folder;
  } catch {
    // Not every desktop writes this file.
  }
  return join(home, 'Downloads');
}

function openWith(program: string, target: string, environment: NodeJS.ProcessEnv): Promise<void> {
  return new Promise((done, fail) => {
    const child = spawn(program, [target], { env: environment, stdio: 'ignore', detached: true });
    child.unref();
    const openedTimer = setTimeout(done, OPENED);
    const failed = (error: Error) => {
      clearTimeout(openedTimer);
      fail(error);
    };
    child.once('error', failed);
    child.once('exit', (code) => {
      if (code) return failed(new Error(`${program} failed with ${code}`));
      clearTimeout(openedTimer);
      done();
    });
  });
}
