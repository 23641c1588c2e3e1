// Linux desktops, through what they agree on: xdg-utils, autostart files and the notice service.
import { spawn } from 'node:child_process';
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { firstInstance } from './first-instance.ts';
import { keyringSecrets } from './key-secrets.ts';
import { onResume } from './resume.ts';
import type { LoginItem, Notice, System } from './system.ts';

export function linuxSystem(environment: NodeJS.ProcessEnv = process.env): System {
  const home = environment.HOME || homedir();
  const appData = environment.XDG_CONFIG_HOME || join(home, '.config');
  return {
    platform: 'linux',
    can: { tray: false, loginItem: true },
    secrets: keyringSecrets(),
    firstInstance,
    onResume,
    languages: () => preferredLanguages(environment),
    folders: () => ({
      appData,
      home,
      downloads: environment.XDG_DOWNLOAD_DIR || join(home, 'Downloads'),
      temporary: tmpdir(),
    }),
    openExternal: open,
    openFolder: open,
    showInFolder: (path) => open(dirname(path)),
    notify,
    tray: () => null,
    loginItem: async (item) => setLoginItem(join(appData, 'autostart'), item),
  };
}

/** "de_DE.UTF-8" is "de-DE" everywhere else. */
export function preferredLanguages({ LANGUAGE, LC_ALL, LC_MESSAGES, LANG }: NodeJS.ProcessEnv): string[] {
  const list = [...(LANGUAGE ?? '').split(':'), LC_ALL, LC_MESSAGES, LANG];
  return list
    .filter((entry) => entry && !/^(?:C|POSIX)\b/.test(entry))
    .map((entry) => String(entry).replace(/\..*/, '').replace('_', '-'));
}

function open(target: string): Promise<void> {
  return new Promise((resolve, reject) => {
    // A name that begins with a hyphen would be taken for an option.
    const child = spawn('xdg-open', [/^[a-z]+:/i.test(target) ? target : join('/', target)], {
      stdio: 'ignore',
      detached: true,
    });
    child.once('error', reject);
    child.once('spawn', () => {
      child.unref();
      resolve();
    });
  });
}

/** Resolves when the desktop has taken the notice; a click may come much later. */
function notify({ title, body, silent, onClick }: Notice): Promise<boolean> {
  return new Promise((resolve) => {
    const options = ['--app-name=Tivora', '--action=default=Tivora', '--wait'];
    if (silent) options.push('--hint=boolean:suppress-sound:true');
    const child = spawn('notify-send', [...options, '--', title, body], { stdio: ['ignore', 'pipe', 'ignore'] });
    const taken = setTimeout(() => resolve(true), 300);
    child.stdout.on('data', (chosen: Buffer) => {
      if (chosen.toString().trim() === 'default') onClick();
    });
    child.once('error', () => resolve(false));
    child.once('exit', (code) => {
      clearTimeout(taken);
      resolve(code === 0);
    });
    child.unref();
    process.once('exit', () => child.kill());
  });
}

function setLoginItem(folder: string, { name, on, args }: LoginItem): void {
  const file = join(folder, `${name}.desktop`);
  if (!on) {
    rmSync(file, { force: true });
    return;
  }
  const quoted = [...process.argv.slice(0, 2), ...args].map((arg) => `"${arg.replace(/(["`$\\])/g, '\\$1')}"`);
  mkdirSync(folder, { recursive: true });
  writeFileSync(file, `[Desktop Entry]\nType=Application\nName=${name}\nExec=${quoted.join(' ')}\nTerminal=false\n`);
}
