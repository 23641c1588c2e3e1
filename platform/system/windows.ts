// Windows, through its own calls: no program is looked up by name, for a planted one could answer.
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { browserExecutable, startBrowser } from './browsers.ts';
import { firstInstance, type InstanceCalls } from './first-instance.ts';
import { outsideAddress } from './outside-address.ts';
import { ownCommand } from './relaunch.ts';
import { createResume } from './resume.ts';
import type { LoginItem, System } from './system.ts';
import { programBehind } from './windows/connections.ts';
import { letForward, lockFolder } from './windows/instance-lock.ts';
import { notify } from './windows/notices.ts';
import { downloadsFolder, open, showInFolder } from './windows/open.ts';
import { quote } from './windows/quote.ts';
import { deleteText, writeText } from './windows/registry.ts';
import { windowsSecrets } from './windows/secrets.ts';
import { writeShortcut } from './windows/shortcut.ts';
import { createTray, type WindowsTray } from './windows/tray.ts';
import { languages, sessionEnds, useAppId } from './windows/user.ts';

const RUN_KEY = 'Software\\Microsoft\\Windows\\CurrentVersion\\Run';
const instanceCalls: InstanceCalls = {
  lock: lockFolder,
  address: (name) => `\\\\.\\pipe\\${name}`,
  letForward,
};

export function windowsSystem(): System {
  const home = process.env.USERPROFILE || homedir();
  const resume = createResume();
  let appId: string | undefined;
  let tray: WindowsTray | undefined;
  return {
    platform: 'win32',
    can: { tray: true, loginItem: true },
    secrets: windowsSecrets,
    identities: {
      quote,
      writeRegistry: writeText,
      writeShortcut,
      useAppId(id) {
        appId = id;
        useAppId(id);
      },
    },
    firstInstance: (dataDir, args, onArgs) => firstInstance(dataDir, args, onArgs, instanceCalls),
    sessionEnds,
    onResume: resume.on,
    programBehind,
    languages,
    folders: () => ({
      appData: process.env.APPDATA || join(home, 'AppData\\Roaming'),
      home,
      downloads: downloadsFolder() ?? join(home, 'Downloads'),
      temporary: tmpdir(),
    }),
    openExternal: async (url) => open(outsideAddress(url)),
    openPath: async (path) => open(path),
    browserExecutable: (id) => browserExecutable(id),
    startBrowser,
    showInFolder: async (path) => showInFolder(path),
    notify: (notice) => notify(notice, appId, tray),
    tray(options) {
      tray = createTray(options, resume.woke);
      return tray;
    },
    loginItem: async (item) => setLoginItem(item),
    handleLinks: async (scheme, name) => handleLinks(scheme, name),
  };
}

function setLoginItem({ name, on, args }: LoginItem): void {
  if (!on) deleteText(RUN_KEY, name);
  else writeText(RUN_KEY, name, [...ownCommand(), ...args].map(quote).join(' '));
}

function handleLinks(scheme: string, name: string): void {
  const key = `Software\\Classes\\${scheme}`;
  writeText(key, null, `URL:${name}`);
  writeText(key, 'URL Protocol', '');
  // A link may hold quotes and so bring arguments of its own: behind the dashes none of them counts.
  writeText(`${key}\\shell\\open\\command`, null, `${[...ownCommand(), '--'].map(quote).join(' ')} "%1"`);
}
