// Credentials in the settings file: sealed for this user on this machine, or not there at all.
import type { Secrets } from '../../../platform/system/system.ts';

const PREFIX = 'encrypted:';

export function sealValue(secrets: Secrets, plain: string): string {
  if (!plain || !secrets.available()) return '';
  return PREFIX + Buffer.from(secrets.seal(plain)).toString('base64');
}

/** Anything that wasn't sealed here counts as nothing, also a value that an old version stored in the clear. */
export function unsealValue(secrets: Secrets, stored: unknown): string {
  if (!isSealed(stored)) return '';
  try {
    return secrets.unseal(Buffer.from(stored.slice(PREFIX.length), 'base64'));
  } catch {
    return '';
  }
}

export const isSealed = (stored: unknown): stored is string => typeof stored === 'string' && stored.startsWith(PREFIX);
