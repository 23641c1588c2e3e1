// Whether proposals for addresses may be asked for, with which key, and how many of a month's requests are left.
import { boolean, object, string } from 'valibot';
import { MOST_ADDRESS_REQUESTS } from '../../app/shared/console/features-actions.ts';
import { fileSecrets } from '../../platform/system/key-secrets.ts';
import type { Ground } from '../endpoint.ts';
import { migrate } from '../migrations.ts';
import { whole } from '../schemas.ts';

const STEPS = ['CREATE TABLE address_requests (month TEXT PRIMARY KEY, count INTEGER NOT NULL) WITHOUT ROWID'];

export const migrateAddressRequests = (database: Ground['database']): void =>
  migrate(database, 'address-requests', STEPS);
const SCHEMA = object({ enabled: boolean(), monthlyLimit: whole(1, MOST_ADDRESS_REQUESTS), sealedKey: string() });
const START = { enabled: false, monthlyLimit: 1000, sealedKey: '' };

export interface AddressRequests {
  readonly settings: { readonly enabled: boolean; readonly monthlyLimit: number; readonly configured: boolean };
  /** An empty key keeps the one before. */
  change(next: { readonly enabled: boolean; readonly monthlyLimit: number; readonly key: string }): void;
  /** The key, as long as proposals are on and the month isn't used up. */
  key(): string | undefined;
  /** Counts a request before it goes out, or a stopped server would forget it. */
  count(): void;
}

export function openAddressRequests({
  database,
  clock,
  folder,
  settings,
}: Pick<Ground, 'database' | 'clock' | 'folder' | 'settings'>): AddressRequests {
  const setting = settings.of('addresses', SCHEMA, START);
  const secrets = fileSecrets(folder);
  const used = database.prepare('SELECT count FROM address_requests WHERE month = ?');
  const use = database.prepare(
    'INSERT INTO address_requests VALUES (?, 1) ON CONFLICT DO UPDATE SET count = count + 1',
  );
  const month = () => new Date(clock.now()).toISOString().slice(0, 7);

  /** A key that can't be opened any more counts as none. */
  function open(sealed: string): string | undefined {
    if (!sealed) return undefined;
    try {
      return secrets.unseal(Buffer.from(sealed, 'base64'));
    } catch {
      return undefined;
    }
  }
  return {
    get settings() {
      const { enabled, monthlyLimit, sealedKey } = setting.now().values;
      return { enabled, monthlyLimit, configured: open(sealedKey) !== undefined };
    },
    change({ enabled, monthlyLimit, key }) {
      const sealedKey = key ? Buffer.from(secrets.seal(key)).toString('base64') : undefined;
      setting.change(setting.now().revision, { enabled, monthlyLimit, ...(sealedKey && { sealedKey }) });
    },
    key() {
      const { enabled, monthlyLimit, sealedKey } = setting.now().values;
      if (!enabled || Number(used.get(month())?.count ?? 0) >= monthlyLimit) return undefined;
      return open(sealedKey);
    },
    count: () => void use.run(month()),
  };
}
