// Which of the two profile folders a start uses: the present one, or the one of the product's earlier name.
// Nothing is ever moved here, and where both hold a profile nobody guesses.
import { isAbsolute, join, resolve } from 'node:path';
import { entryAt, listFolder, makeTemporaryFolder } from '../../../platform/files/folders.ts';
import type { InspectProcess } from '../../../platform/system/processes.ts';
import { UserError } from '../../shared/user-error.ts';
import { assertNoActiveRecovery } from './recovery-lock.ts';
import { SETTINGS_LIMIT } from './settings-store.ts';
import { isStartStub } from './start-stub.ts';

export const CURRENT = 'Tivora';
export const LEGACY = 'Brennquist';

/** Whether a folder lies there. A missing one is fine, a link is not. */
function exists(folder: string): boolean {
  const entry = entryAt(folder);
  if (entry && entry.kind !== 'folder') throw new UserError('Der Profilpfad ist kein gewöhnlicher Ordner.');
  return entry !== undefined;
}

const isEmpty = (folder: string) => !exists(folder) || listFolder(folder).length === 0;

function hasSettings(folder: string): boolean {
  const settings = entryAt(join(folder, 'settings.json'));
  if (!settings) return false;
  if (settings.kind !== 'file' || settings.size > SETTINGS_LIMIT) throw new UserError('Profil nicht freigegeben.');
  return settings.size > 0;
}

function choose(appData: unknown): { current: string; legacy: string; chosen: string } {
  if (typeof appData !== 'string' || !isAbsolute(appData)) throw new UserError('Der Profil-Basisordner ist ungültig.');
  const current = join(resolve(appData), CURRENT);
  const legacy = join(resolve(appData), LEGACY);
  const pick = () => {
    if (isEmpty(legacy)) {
      exists(current);
      return current;
    }
    if (isEmpty(current)) return legacy;
    if (hasSettings(legacy) && isStartStub(current)) return legacy;
    if (hasSettings(current) && isStartStub(legacy)) return current;
    throw new UserError(
      'Mehrere Profile vorhanden: Es bestehen zwei unterschiedliche App-Profile. Tivora hat keines überschrieben. Bitte die Profile vor einer Übernahme prüfen lassen.',
    );
  };
  return { current, legacy, chosen: pick() };
}

export function runtimeDirectory(appData: string, inspect: InspectProcess): { directory: string; migrated: false } {
  if (isAbsolute(appData)) assertNoActiveRecovery(appData, inspect);
  return { directory: choose(appData).chosen, migrated: false };
}

/** For the browsers' pairing host: the folder it was registered for, unless a start would use another today. */
export function nativeDirectory(
  appData: string | undefined,
  fixed: string | undefined,
  inspect: InspectProcess,
  ignoreCase = process.platform === 'win32',
): string {
  if (fixed) {
    if (!isAbsolute(fixed)) throw new UserError('Ungültiges festes Native-Profil.');
    exists(fixed);
    const form = (path: string) => (ignoreCase ? resolve(path).toLowerCase() : resolve(path));
    const standard = appData && isAbsolute(appData) ? [join(appData, CURRENT), join(appData, LEGACY)].map(form) : [];
    if (!standard.includes(form(fixed))) return resolve(fixed);
  }
  return runtimeDirectory(appData ?? '', inspect).directory;
}

/** A fresh folder for a start that must touch no profile. */
export const isolate = (temporary: string): string => makeTemporaryFolder(join(temporary, 'Tivora-Repair-'));

/** Asked before profiles are moved: no other app may have one open. */
export function noOtherApp(
  running: () => readonly { readonly image: string; readonly pid: number }[],
  { platform = process.platform, pid = process.pid, ignorePids = [] as readonly number[] } = {},
): true {
  if (platform !== 'win32') {
    throw new UserError(
      'Die bestehende Installation benötigt eine gesonderte Profilübernahme auf diesem Betriebssystem.',
    );
  }
  let apps: readonly { readonly image: string; readonly pid: number }[];
  try {
    apps = running();
  } catch (error) {
    throw new UserError(
      'Laufende App-Prozesse konnten nicht sicher geprüft werden. Bitte Tivora vollständig schließen und erneut starten.',
      { cause: error },
    );
  }
  const own = [pid, ...ignorePids];
  if (apps.some((app) => /^(?:tivora|brennquist)\.exe$/i.test(app.image) && !own.includes(app.pid))) {
    throw new UserError(
      'Eine andere Tivora-Instanz läuft noch. Bitte alle bisherigen App-Fenster vollständig schließen und erneut starten.',
    );
  }
  return true;
}
