// The pairing token is read by two programs: the app, and the small one that a browser starts to fetch it.
import { fileSecrets } from '../../../platform/system/key-secrets.ts';
import type { Secrets } from '../../../platform/system/system.ts';

/**
 * Where there is no secret storage, a key in a file that only the user can read takes its place.
 * It is also tried first, so that nobody is asked to unlock a keyring for a browser.
 */
export function pairingSecrets(dataDir: string, storage: Secrets): Secrets {
  const ownSecrets = fileSecrets(dataDir);
  return {
    kept: ownSecrets.kept,
    available: () => true,
    seal: (plain) => (storage.available() ? storage : ownSecrets).seal(plain),
    unseal(sealed) {
      try {
        return ownSecrets.unseal(sealed);
      } catch {
        return storage.unseal(sealed);
      }
    },
  };
}
