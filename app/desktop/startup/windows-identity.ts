// The app's own identity on Windows: its name and icon in the task bar, the notifications and the Start menu.
import { dirname, join } from 'node:path';
import type { WindowIdentity } from '../../../platform/shell/shell.ts';
import type { Identities } from '../../../platform/system/system.ts';
import type { Program } from './program.ts';

export const ID = 'de.tivora.desktop';
const PREVIEW_ID = 'de.tivora.preview';

type NamedProgram = Pick<Program, 'executable' | 'starter' | 'folder' | 'installed'>;

/** What starts an installation; an early one has no starter of its own. */
const starterOf = ({ starter, executable }: NamedProgram) => starter || executable;
const iconOf = (program: NamedProgram) => join(program.folder, 'desktop', 'icons', 'icon.ico');

export function details(program: NamedProgram, preview: boolean, quote: Identities['quote']): WindowIdentity {
  // From a checkout, Node starts the folder that has the `package.json`.
  const command = program.installed ? [starterOf(program)] : [program.executable, dirname(program.folder)];
  return {
    appId: preview ? PREVIEW_ID : ID,
    appIconPath: iconOf(program),
    appIconIndex: 0,
    relaunchCommand: command.map(quote).join(' '),
    relaunchDisplayName: preview ? 'Tivora Vorschau' : 'Tivora',
  };
}

/** Gives the identity by which Windows knows this process and all its windows. Other systems need none. */
export function install(
  program: NamedProgram,
  preview: boolean,
  system: Identities | undefined,
): WindowIdentity | undefined {
  if (!system) return undefined;
  const identity = details(program, preview, system.quote);
  system.useAppId(identity.appId);
  return identity;
}

/** False where there is nothing to register: on other systems, and for a checkout. */
export function registerIdentity(program: NamedProgram, appData: string, system: Identities | undefined): boolean {
  if (!system || !program.installed) return false;
  const key = `Software\\Classes\\AppUserModelId\\${ID}`;
  system.writeRegistry(key, 'DisplayName', 'Tivora – Gespräche zu jeder Seite');
  system.writeRegistry(key, 'IconUri', iconOf(program));
  system.writeShortcut(join(appData, 'Microsoft', 'Windows', 'Start Menu', 'Programs', 'Tivora.lnk'), {
    target: starterOf(program),
    folder: dirname(starterOf(program)),
    description: 'Tivora: Gespräche zu jeder Seite, von Ostrilo',
    icon: iconOf(program),
    appId: ID,
  });
  return true;
}
