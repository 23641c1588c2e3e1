// Why the app can't start, in words for its user.
import { UserError } from '../../shared/user-error.ts';
import type { Translator } from './native-ui-language.ts';

/** Gives nothing for what only developers would understand. */
export function failureReason(error: unknown, dataDir: string, t: Translator): string {
  const { getuid, getgid } = process;
  if (getuid && getgid && isWithheld(error)) {
    const folder = `'${dataDir.replaceAll("'", "'\\''")}'`;
    return t(
      'Dateien im Profilordner gehören jemand anderem, wie nach einem Start mit sudo. Dieser Befehl gibt sie dir zurück: {command}',
      { command: `sudo chown -R ${getuid()}:${getgid()} ${folder}` },
    );
  }
  return error instanceof UserError ? t.any(error.message) : '';
}

/** Whether it all began with a file that is there, and that this user may not open. */
function isWithheld(error: unknown): boolean {
  if (!(error instanceof Error)) return false;
  const { code, syscall, cause } = error as NodeJS.ErrnoException;
  return (code === 'EACCES' && syscall === 'open') || isWithheld(cause);
}
