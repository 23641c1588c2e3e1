// The one e-mail address and password that a user may keep on this computer, sealed by the system's own storage.
import { entryAt, removeFolder } from '../../../platform/files/folders.ts';
import { readRegularFile } from '../../../platform/files/read-regular.ts';
import { writeFileSafely } from '../../../platform/files/safe-write.ts';
import type { Secrets } from '../../../platform/system/system.ts';
import { EMAIL_LENGTH, PASSWORD_BYTES } from '../../shared/account/account-limits.ts';
import type { SavedLogin } from '../../shared/account/account-requests.ts';
import { recordIn } from '../../shared/is-record.ts';
import { UserError } from '../../shared/user-error.ts';

const FILE_LIMIT = 65_536;

export interface Login {
  readonly server: string;
  readonly email: string;
  readonly password: string;
}

export interface CredentialVault {
  status(server: string): SavedLogin;
  /** Gives the login only for the server that it was saved for, and nothing if anything is wrong with it. */
  read(server: string): Login | undefined;
  /** Saves the login in place of the last one. */
  save(login: Login): void;
  forget(): void;
}

export function createCredentialVault(file: string, secrets: Secrets): CredentialVault {
  /** If the key lay in a file beside the vault, whoever reads the folder would have the password. */
  const available = () => secrets.kept !== 'file' && secrets.available();
  const isOther = () => (entryAt(file)?.kind ?? 'file') !== 'file';

  function read(server: string): Login | undefined {
    try {
      if (!available()) return undefined;
      const { schema, encrypted } = recordIn(readRegularFile(file, FILE_LIMIT).toString('utf8')) ?? {};
      if (schema !== 1 || typeof encrypted !== 'string') return undefined;
      const login = recordIn(secrets.unseal(Buffer.from(encrypted, 'base64')));
      return isLogin(login) && login.server === secureAddress(server) ? login : undefined;
    } catch {
      return undefined;
    }
  }

  return {
    read,
    status(server) {
      const login = read(server);
      const found = login ? { saved: true, email: login.email } : { saved: false };
      return { ok: true, available: available(), ...found };
    },
    save({ server, email, password }) {
      const login = { server: secureAddress(server), email, password };
      if (!available()) {
        throw new UserError('Der sichere Betriebssystem-Passwortspeicher ist nicht verfügbar.');
      }
      if (!isLogin(login)) throw new UserError('Ungültige Anmeldung.');
      const sealed = secrets.seal(JSON.stringify(login));
      const text = JSON.stringify({ schema: 1, encrypted: Buffer.from(sealed).toString('base64') });
      if (text.length > FILE_LIMIT) throw new UserError('Anmeldung ist zu groß.');
      if (isOther()) throw new UserError('Unsicherer Passwortspeicher.');
      writeFileSafely(file, text);
    },
    forget() {
      if (isOther()) throw new UserError('Gespeicherte Anmeldung ist kein gewöhnlicher Datensatz.');
      removeFolder(file);
    },
  };
}

/** Forgets a login that no longer fits its account. */
export function dropMisfit(vault: Pick<CredentialVault, 'forget'>): void {
  try {
    vault.forget();
  } catch {
    // The file can be removed by hand, and its login lets nobody in.
  }
}

function secureAddress(server: string): string {
  const url = URL.parse(server);
  if (url?.protocol !== 'https:' || url.username || url.password || url.hash) {
    throw new UserError('Passwortspeicherung benötigt eine sichere Serververbindung.');
  }
  return url.href;
}

const isLogin = (login: Readonly<Record<string, unknown>> | Login | undefined): login is Login =>
  isFilled(login?.email) &&
  login.email.length <= EMAIL_LENGTH &&
  isFilled(login.password) &&
  Buffer.byteLength(login.password) <= PASSWORD_BYTES;
const isFilled = (value: unknown): value is string => typeof value === 'string' && value !== '';
