// Windows, through its own calls. System programs are never looked up by name: a planted one could answer.
import { homedir, tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { handOver, listen, pipeName, takeArguments } from './first-instance.ts';
import { onResume } from './resume.ts';
import type { LoginItem, System } from './system.ts';
import { lockFolder } from './windows/instance-lock.ts';
import { kernel32, shell32, textBuffer, WindowsError } from './windows/native.ts';
import { quote } from './windows/quote.ts';
import { deleteText, writeText } from './windows/registry.ts';
import { windowsSecrets } from './windows/secrets.ts';
import { writeShortcut } from './windows/shortcut.ts';

const RUN_KEY = 'Software\\Microsoft\\Windows\\CurrentVersion\\Run';
const execute = shell32.func(
  'intptr __stdcall ShellExecuteW(intptr window, str16 verb, str16 file, str16 parameters, str16 folder, int show)',
);
const preferredLanguages = kernel32.func(
  'int __stdcall GetUserPreferredUILanguages(uint32 flags, _Out_ uint32 *count, _Out_ uint16 *names, _Inout_ uint32 *length)',
);
const BY_NAME = 8;
const NORMAL = 1;
const WORKED = 32;

export function windowsSystem(environment: NodeJS.ProcessEnv = process.env): System {
  const home = environment.USERPROFILE || homedir();
  return {
    platform: 'win32',
    can: { tray: false, loginItem: true },
    secrets: windowsSecrets,
    identities: { quote, writeRegistry: writeText, writeShortcut },
    onResume,
    languages,
    folders: () => ({
      appData: environment.APPDATA || join(home, 'AppData\\Roaming'),
      home,
      downloads: join(home, 'Downloads'),
      temporary: tmpdir(),
    }),
    async firstInstance(dataDir, args, onArgs) {
      const pipe = pipeName(dataDir);
      if (lockFolder(dataDir)) {
        await listen(pipe, (socket) => takeArguments(socket, onArgs));
        return true;
      }
      for (let tries = 0; tries < 60; tries++) {
        if (await handOver(pipe, args)) break;
        await new Promise((done) => setTimeout(done, 50));
      }
      return false;
    },
    openExternal: open,
    openFolder: open,
    showInFolder: (path) => open(dirname(path)),
    notify: async () => false,
    tray: () => null,
    loginItem: async (item) => setLoginItem(item),
  };
}

async function open(target: string): Promise<void> {
  const result = execute(0, null, target, null, null, NORMAL);
  if (result <= WORKED) throw new WindowsError('ShellExecuteW', result);
}

function languages(): string[] {
  const names = textBuffer(2048);
  if (!preferredLanguages(BY_NAME, [0], names, [names.length])) return [];
  return String.fromCharCode(...names)
    .split('\0')
    .filter(Boolean);
}

function setLoginItem({ name, on, args }: LoginItem): void {
  if (!on) deleteText(RUN_KEY, name);
  else writeText(RUN_KEY, name, [...process.argv.slice(0, 2), ...args].map(quote).join(' '));
}
