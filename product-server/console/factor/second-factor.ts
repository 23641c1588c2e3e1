// What operators have beside their sign-in: an authenticator app and recovery codes.
import { createHmac, randomBytes } from 'node:crypto';
import { RECOVERY_CODES } from '../../../app/shared/console/factor-actions.ts';
import { fileSecrets } from '../../../platform/system/key-secrets.ts';
import type { Ground } from '../../endpoint.ts';
import { migrate } from '../../migrations.ts';

interface Modes {
  /** The time step of the last code that was taken: each code counts once. */
  readonly step: number;
  /** Whether the app's code unlocks the console. Otherwise, only a passkey does. */
  readonly unlocks: boolean;
  /** Whether the app's code confirms changes of passkeys. Otherwise, one of them does. */
  readonly manages: boolean;
}
export interface Factor extends Modes {
  readonly secret: string;
}

export interface SecondFactor {
  isSetUp(account: string): boolean;
  /** Gives nothing where there is no factor, or where another server sealed it, from whose backup this one was made. */
  of(account: string): Factor | undefined;
  setUp(account: string, secret: string, step: number, codes: readonly string[]): void;
  change(account: string, modes: Partial<Modes>): void;
  /** Removes the factor, with its codes and passkeys. */
  remove(account: string): void;
  codesLeft(account: string): number;
  renewCodes(account: string, codes: readonly string[]): void;
  /** Uses up a recovery code. Tells whether it was one: each counts once. */
  useCode(account: string, code: string): boolean;
}

const STEPS = [
  `CREATE TABLE console_factors (
    account TEXT PRIMARY KEY REFERENCES accounts ON DELETE CASCADE, secret BLOB NOT NULL, step INTEGER NOT NULL,
    unlocks INTEGER NOT NULL DEFAULT 1, manages INTEGER NOT NULL DEFAULT 1
  ) WITHOUT ROWID;
  CREATE TABLE console_recovery_codes (
    account TEXT NOT NULL REFERENCES console_factors ON DELETE CASCADE, hash TEXT NOT NULL, PRIMARY KEY (account, hash)
  ) WITHOUT ROWID;`,
];

export const migrateSecondFactor = (database: Ground['database']): void => migrate(database, 'second-factor', STEPS);

/** The letters of recovery codes, without those that look like others. */
const LETTERS = 'abcdefghjkmnpqrstuvwxyz023456789';
const group = () => Array.from(randomBytes(4), (byte) => LETTERS[byte & 31]).join('');
export const newRecoveryCodes = (): string[] => Array.from({ length: RECOVERY_CODES }, () => `${group()}-${group()}`);

export function openSecondFactor({ database, folder }: Pick<Ground, 'database' | 'folder'>): SecondFactor {
  const exists = database.prepare('SELECT 1 FROM console_factors WHERE account = ?');
  const find = database.prepare('SELECT secret, step, unlocks, manages FROM console_factors WHERE account = ?');
  const add = database.prepare('INSERT INTO console_factors (account, secret, step) VALUES (?, ?, ?)');
  const update = database.prepare('UPDATE console_factors SET step = ?, unlocks = ?, manages = ? WHERE account = ?');
  const remove = database.prepare('DELETE FROM console_factors WHERE account = ?');
  const countCodes = database.prepare('SELECT count(*) AS count FROM console_recovery_codes WHERE account = ?');
  const addCode = database.prepare('INSERT INTO console_recovery_codes VALUES (?, ?)');
  const removeCode = database.prepare('DELETE FROM console_recovery_codes WHERE account = ? AND hash = ?');
  const removeCodes = database.prepare('DELETE FROM console_recovery_codes WHERE account = ?');
  // Secrets are sealed by a file in the folder: a copy of the database is not enough to make codes.
  const secrets = fileSecrets(folder);

  /** Recovery codes are short: without the secret, nobody finds out which one has this hash. */
  const hash = (secret: string, code: string) =>
    createHmac('sha256', secret)
      .update(code.toLowerCase().replace(/[^a-z0-9]/g, ''))
      .digest('hex');

  function unsealed(sealed: Uint8Array): string | undefined {
    try {
      return secrets.unseal(sealed);
    } catch {
      return undefined;
    }
  }

  const factor: SecondFactor = {
    isSetUp: (account) => exists.get(account) !== undefined,
    of(account) {
      const row = find.get(account);
      const secret = row && unsealed(row.secret as Uint8Array);
      if (secret === undefined) return undefined;
      return { secret, step: Number(row?.step), unlocks: row?.unlocks === 1, manages: row?.manages === 1 };
    },
    setUp(account, secret, step, codes) {
      add.run(account, secrets.seal(secret), step);
      factor.renewCodes(account, codes);
    },
    change(account, modes) {
      const now = factor.of(account);
      if (!now) return;
      const { step, unlocks, manages } = { ...now, ...modes };
      update.run(step, Number(unlocks), Number(manages), account);
    },
    remove: (account) => void remove.run(account),
    codesLeft: (account) => Number(countCodes.get(account)?.count),
    renewCodes(account, codes) {
      const { secret = '' } = factor.of(account) ?? {};
      removeCodes.run(account);
      for (const code of codes) addCode.run(account, hash(secret, code));
    },
    useCode(account, code) {
      const now = factor.of(account);
      return now !== undefined && removeCode.run(account, hash(now.secret, code)).changes > 0;
    },
  };
  return factor;
}
