// The windows are those of a browser that the machine has: any of the Chromium family.
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { UserError } from '../../app/shared/user-error.ts';

const LINUX = [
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

/** `TIVORA_BROWSER` names one that stands elsewhere. */
export function findBrowser(environment: NodeJS.ProcessEnv = process.env, exists = existsSync): string {
  const named = environment.TIVORA_BROWSER;
  const candidates = named ? [named] : process.platform === 'win32' ? onWindows(environment) : onPath(environment);
  const found = candidates.find(exists);
  if (!found)
    throw new UserError('Tivora braucht einen installierten Browser. Bitte Chromium, Chrome oder Edge installieren.');
  return found;
}

const onPath = ({ PATH = '' }: NodeJS.ProcessEnv) =>
  LINUX.flatMap((name) => PATH.split(delimiter).map((folder) => join(folder, name)));

const onWindows = (environment: NodeJS.ProcessEnv) =>
  WINDOWS.flatMap((program) =>
    [environment['ProgramFiles(x86)'], environment.ProgramFiles, environment.LOCALAPPDATA].flatMap((folder) =>
      folder ? [join(folder, program)] : [],
    ),
  );
