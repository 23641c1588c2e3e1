// What has to hold before a recovery may touch anything, by this system's own means.
import { join } from 'node:path';
import { loadInspectProcess } from '../../../platform/system/processes.ts';
import { UserError } from '../../shared/user-error.ts';
import { noOtherApp } from '../settings/profile-folder.ts';
import { BASE } from '../settings/recovery-lock.ts';
import { KEYS, NAMES } from './receipts.ts';
import type { RecoverOptions } from './recover.ts';

export type Guards = Pick<RecoverOptions, 'canMigrate' | 'secure' | 'context' | 'inspect'>;

export interface GuardOptions {
  readonly appData: string;
  /** The app's own processes. */
  readonly ignorePids: readonly number[];
}

const foldersIn = (base: string) => [...KEYS.map((key) => NAMES[key]), BASE].map((name) => join(base, name));

function inPlace(isReal: (path: string) => boolean | undefined, base: string): void {
  const elsewhere = (path: string) => {
    try {
      return isReal(path) === false;
    } catch {
      return true;
    }
  };
  if ([base, ...foldersIn(base)].some(elsewhere)) {
    throw new UserError(
      'Windows-Profilpfade oder App-Kontext konnten nicht sicher geprüft werden. Bitte die normal installierte Tivora-App verwenden; umgeleitete oder verknüpfte Profilordner werden nicht verändert.',
    );
  }
}

export async function loadGuards({ appData, ignorePids }: GuardOptions): Promise<Guards> {
  const inspect = await loadInspectProcess();
  if (process.platform === 'win32') {
    const { keepToUser } = await import('../../../platform/system/windows/access-rights.ts');
    const { isPackaged, isRealFolder } = await import('../../../platform/system/windows/context.ts');
    const { runningProcesses } = await import('../../../platform/system/windows/processes.ts');
    return {
      inspect,
      secure: keepToUser,
      canMigrate: () => noOtherApp(runningProcesses, { ignorePids }),
      context: (base) => inPlace((path) => !isPackaged() && isRealFolder(path), base),
    };
  }
  const { createHold, isRealFolder, keepToUser } = await import('../../../platform/system/linux/profile-folders.ts');
  const hold = createHold();
  return {
    inspect,
    secure: keepToUser,
    canMigrate() {
      if (hold(foldersIn(appData))) return true;
      throw new UserError(
        'Eine andere Tivora-Instanz läuft noch. Bitte alle bisherigen App-Fenster vollständig schließen und erneut starten.',
      );
    },
    context: (base) => inPlace(isRealFolder, base),
  };
}
