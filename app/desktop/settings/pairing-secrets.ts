// The pairing token is read by two programs: the app, and the small one that a browser starts to fetch it.
import { fileSecrets } from '../../../platform/system/key-secrets.ts';
import type { Secrets } from '../../../platform/system/system.ts';

/**
 * Nobody is asked to open a keyring for a browser: where there could be one, a key in a file that only the user can read
 * takes its place. Older versions have sealed the token with the keyring all the same.
 */
export function pairingSecrets(dataDir: string, storage: Secrets): Secrets {
  const ownSecrets = fileSecrets(dataDir);
  return {
    kept: ownSecrets.kept,
    available: () => true,
    seal: (plain) => (storage.available() && !storage.open ? storage : ownSecrets).seal(plain),
    unseal(sealed) {
      try {
        return ownSecrets.unseal(sealed);
      } catch {
        return storage.unseal(sealed);
      }
    },
  };
}
