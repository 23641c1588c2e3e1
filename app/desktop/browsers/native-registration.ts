// Tells the browsers on Windows where the pairing host is.
import { join, win32 } from 'node:path';
import { fileURLToPath } from 'node:url';
import { ensureFolder } from '../../../platform/files/folders.ts';
import { writeFileSafely } from '../../../platform/files/safe-write.ts';
import type { Identities } from '../../../platform/system/system.ts';
import { FIREFOX, FOLDER, ids, NAME } from './native-host.ts';

const ENTRY = fileURLToPath(new URL('native-entry.ts', import.meta.url));
const LAUNCHER = 'tivora-host.cmd';
const FIREFOX_KEY = 'Mozilla';
const CHROMIUM_KEYS = ['Google\\Chrome', 'Microsoft\\Edge', 'BraveSoftware\\Brave-Browser'];

/**
 * The script that browsers start; `folder` is where it lies. Windows reads it in an old code page, which knows few
 * letters. So it names everything from its own place on, and a user's name is never part of it. Only a program on
 * another drive needs its whole path, and another code page if there are such letters in it.
 */
export function launcher(folder: string, executable: string, entry: string): string {
  const place = (path: string) => {
    const way = win32.relative(folder, path);
    const own = win32.isAbsolute(way) ? '' : '%~dp0';
    return `"${own}${way.replaceAll('%', '%%')}"`;
  };
  const command = `${place(executable)} ${place(entry)} %*`;
  const foreign = /[^ -~]/.test(command);
  return [
    '@echo off',
    'setlocal DisableDelayedExpansion',
    ...(foreign ? ['"%SystemRoot%\\System32\\chcp.com" 65001 >nul'] : []),
    // What the user's own Node is told to do is not for this one.
    'set "NODE_OPTIONS="',
    'set "TIVORA_NATIVE_PROFILE=%~dp0.."',
    command,
    '',
  ].join('\r\n');
}

/** Gives the browser makers whose browsers now know the host. */
export function register(
  program: { readonly executable: string; readonly installed: boolean },
  dataDir: string,
  system: Pick<Identities, 'writeRegistry'> | undefined,
): string[] {
  if (!system || !program.installed) return [];
  const folder = join(dataDir, FOLDER);
  const path = join(folder, LAUNCHER);
  ensureFolder(folder);
  writeFileSafely(path, launcher(folder, program.executable, ENTRY));

  const describe = (file: string, allowed: object) => {
    const description = 'Tivora – sichere lokale Browser-Verbindung';
    const manifest = join(folder, file);
    writeFileSafely(manifest, JSON.stringify({ name: NAME, description, path, type: 'stdio', ...allowed }, null, 2));
    return manifest;
  };
  const point = (maker: string, manifest: string) =>
    system.writeRegistry(`Software\\${maker}\\NativeMessagingHosts\\${NAME}`, null, manifest);

  point(FIREFOX_KEY, describe('firefox.json', { allowed_extensions: [FIREFOX] }));
  const origins = ids().map((id) => `chrome-extension://${id}/`);
  if (origins.length === 0) return [FIREFOX_KEY];
  const chromium = describe('chromium.json', { allowed_origins: origins });
  for (const maker of CHROMIUM_KEYS) point(maker, chromium);
  return [FIREFOX_KEY, ...CHROMIUM_KEYS];
}
