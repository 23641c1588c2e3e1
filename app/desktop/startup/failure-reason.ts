// Why the app can't start, in words for its user.
import { ownerOf } from '../../../platform/files/folders.ts';
import { UserError } from '../../shared/user-error.ts';
import type { Translator } from './native-ui-language.ts';

interface User {
  readonly uid: number;
  readonly gid: number;
}

/** On Windows, users have no numbers. */
const thisUser = (): User | undefined =>
  process.getuid && process.getgid && { uid: process.getuid(), gid: process.getgid() };

/** Gives nothing for what only developers would understand. */
export function failureReason(error: unknown, dataDir: string, t: Translator, user = thisUser()): string {
  if (user && isWithheld(error, user)) {
    const folder = `'${dataDir.replaceAll("'", "'\\''")}'`;
    return t(
      'Dateien im Profilordner gehören jemand anderem, wie nach einem Start mit sudo. Dieser Befehl gibt sie dir zurück: {command}',
      { command: `sudo chown -R ${user.uid}:${user.gid} ${folder}` },
    );
  }
  return error instanceof UserError ? t.any(error.message) : '';
}

/** Whether it all began with a file that this user may not open, because it is somebody else's. */
function isWithheld(error: unknown, user: User): boolean {
  if (!(error instanceof Error)) return false;
  const { code, syscall, path, cause } = error as NodeJS.ErrnoException;
  if (code === 'EACCES' && syscall === 'open' && path) return ownerOf(path) !== user.uid;
  return isWithheld(cause, user);
}
