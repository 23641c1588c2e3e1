// The windows are those of a browser that the machine has: any of the Chromium family.
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { UserError } from '../../app/shared/user-error.ts';

/** What the browsers' programs are called on Linux. */
export const ON_LINUX = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
  'brave-browser',
];
const WINDOWS = [
  'Microsoft\\Edge\\Application\\msedge.exe',
  'Google\\Chrome\\Application\\chrome.exe',
  'BraveSoftware\\Brave-Browser\\Application\\brave.exe',
  'Chromium\\Application\\chrome.exe',
];

/** Finds an installed browser's program. `TIVORA_BROWSER` names one that lies elsewhere. */
export function findBrowser(): string {
  const named = process.env.TIVORA_BROWSER;
  const candidates = named ? [named] : process.platform === 'win32' ? onWindows() : onPath();
  const found = candidates.find((path) => existsSync(path));
  if (!found && named) throw UserError.of(`TIVORA_BROWSER names no browser: ${named}`);
  if (!found)
    throw new UserError('Tivora braucht einen installierten Browser. Bitte Chromium, Chrome oder Edge installieren.');
  return found;
}

const onPath = () =>
  ON_LINUX.flatMap((name) => (process.env.PATH ?? '').split(delimiter).map((folder) => join(folder, name)));

const onWindows = () =>
  WINDOWS.flatMap((program) =>
    [process.env['ProgramFiles(x86)'], process.env.ProgramFiles, process.env.LOCALAPPDATA].flatMap((folder) =>
      folder ? [join(folder, program)] : [],
    ),
  );
