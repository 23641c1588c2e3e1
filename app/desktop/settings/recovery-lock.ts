// The lock of a profile repair. While one runs, or after one that broke off between two folders, nobody starts.
import { join, resolve } from 'node:path';
import { entryAt } from '../../../platform/files/folders.ts';
import { readRegularFile } from '../../../platform/files/read-regular.ts';
import type { InspectProcess, ProcessIdentity } from '../../../platform/system/processes.ts';
import { isRecord } from '../../shared/is-record.ts';
import { UserError } from '../../shared/user-error.ts';

export const BASE = 'Tivora-Profile-Recovery';
export const LOCK = 'active.json';
const LOCK_LIMIT = 2048;

export interface RecoveryLock {
  readonly pid: number;
  readonly identity: { readonly image: string; readonly startedAtUtc: string };
  readonly token: string;
  /** Folders move only while "switching". */
  readonly phase: 'copying' | 'switching';
}

export function isIdentity(value: unknown): value is RecoveryLock['identity'] {
  if (!isRecord(value)) return false;
  const { image, startedAtUtc } = value;
  return (
    typeof image === 'string' &&
    image.length >= 1 &&
    image.length <= 260 &&
    typeof startedAtUtc === 'string' &&
    /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{7}Z$/.test(startedAtUtc)
  );
}

/** 'unclear' when something stands there, but nothing to rely on. */
export function readLock(appData: string): RecoveryLock | 'unclear' | undefined {
  const folder = join(appData, BASE);
  for (const path of [resolve(appData), folder]) {
    const place = entryAt(path);
    if (!place) return undefined;
    if (place.kind !== 'folder') {
      throw new UserError('Eine Verknüpfung oder ein ungewöhnlicher Dateityp verhindert die sichere Reparatur.');
    }
  }
  const file = join(folder, LOCK);
  if (!entryAt(file)) return undefined;
  try {
    const lock: unknown = JSON.parse(readRegularFile(file, LOCK_LIMIT).toString('utf8'));
    return isLock(lock) ? lock : 'unclear';
  } catch {
    return 'unclear';
  }
}

function isLock(value: unknown): value is RecoveryLock {
  return (
    isRecord(value) &&
    Number.isSafeInteger(value.pid) &&
    Number(value.pid) >= 1 &&
    isIdentity(value.identity) &&
    typeof value.token === 'string' &&
    /^[0-9a-f-]{36}$/.test(value.token) &&
    (value.phase === 'copying' || value.phase === 'switching')
  );
}

export function ownerRunning(lock: RecoveryLock, inspect: InspectProcess): boolean {
  let owner: ProcessIdentity;
  try {
    owner = inspect(lock.pid);
  } catch (error) {
    throw new UserError('Der Inhaber einer Profilreparatur konnte nicht sicher geprüft werden.', { cause: error });
  }
  if (owner.state === 'absent') return false;
  // The program may have got another name since; its start time stays.
  if (owner.state === 'running' && isIdentity(owner)) return owner.startedAtUtc === lock.identity.startedAtUtc;
  if (owner.state === 'unknown' && owner.image && owner.image !== lock.identity.image) return false;
  throw new UserError('Eine laufende Profilreparatur konnte nicht ausgeschlossen werden.');
}

export function assertNoActiveRecovery(appData: string, inspect: InspectProcess): void {
  const lock = readLock(appData);
  if (lock === 'unclear') throw new UserError('Der Reparaturstatus ist unklar. Bitte die Profilreparatur öffnen.');
  if (lock && (lock.phase === 'switching' || ownerRunning(lock, inspect))) {
    throw new UserError('Eine Profilreparatur läuft oder wurde unterbrochen. Bitte Tivora-Profil reparieren öffnen.');
  }
}
