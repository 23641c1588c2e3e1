// Where a profile keeps the key to its secrets: in the desktop's keyring, or where there is none, in the key file. It stays
// with what it began with. A keyring that is away for once must not lead to a second key, nor one that comes later make
// the first unreadable.
import { join } from 'node:path';
import { ReadError, readRegularFile } from '../files/read-regular.ts';
import { writeFileSafely } from '../files/safe-write.ts';
import { fileSecrets, type KeyringSecrets, keyringSecrets } from './key-secrets.ts';
import type { Secrets } from './system.ts';

type Place = 'keyring' | 'file';

const noteIn = (dataDir: string) => join(dataDir, 'secret.place');

export function desktopSecrets(dataDir: string, keyring: KeyringSecrets = keyringSecrets()): Required<Secrets> {
  const file = fileSecrets(dataDir, 'file');
  let place = noted(dataDir);
  /** The profile holds something that the key file doesn't open: only a keyring can have sealed it. */
  let sealedElsewhere = false;

  function settle(chosen: Place): void {
    if (place === chosen) return;
    place = chosen;
    try {
      writeFileSafely(noteIn(dataDir), chosen);
    } catch {
      // On a full disk, the next start decides anew. Both keys open what they have sealed.
    }
  }
  function storage(): Secrets {
    if (place === 'file') return file;
    // A keyring that takes no key, and from which nothing is here, won't be missed.
    const isNeedless = keyring.missing && !sealedElsewhere;
    if (isNeedless || keyring.available()) settle(isNeedless ? 'file' : 'keyring');
    return isNeedless ? file : keyring;
  }
  return {
    get kept() {
      return storage().kept;
    },
    get locked() {
      return storage().locked === true;
    },
    available: () => storage().available(),
    look: async () => (place === 'file' ? undefined : keyring.look()),
    open: async (again) => (place === 'file' ? undefined : keyring.open(again)),
    seal: (plain) => storage().seal(plain),
    unseal(sealed) {
      // A start without a desktop may have sealed this with the key file, wherever the profile keeps its key.
      try {
        return file.unseal(sealed);
      } catch {
        sealedElsewhere = true;
        return keyring.unseal(sealed);
      }
    },
  };
}

/** Without a desktop, there is no keyring to ask: what it has sealed waits for the next start that has one. */
export const headlessSecrets = (dataDir: string): Secrets => ({
  ...fileSecrets(dataDir),
  locked: noted(dataDir) === 'keyring',
});

function noted(dataDir: string): Place | undefined {
  try {
    return Buffer.from(readRegularFile(noteIn(dataDir), 16)).toString() === 'file' ? 'file' : 'keyring';
  } catch (error) {
    if (error instanceof ReadError && error.problem === 'missing') return undefined;
    throw error;
  }
}
