// Guests take part without an account. A guest is known again by a key that only their app has; the server keeps its hash.
import { sha256 } from '../../platform/files/digest.ts';
import type { Ground } from '../endpoint.ts';
import { createExpiringMap } from '../expiring-map.ts';
import { migrate } from '../migrations.ts';
import { createRateLimit } from '../rate-limits.ts';
import { unlessFull } from '../storage.ts';
import { small } from '../text-functions.ts';

export const guestOf = (key: string): string => `g:${sha256(`guest:${key}`).slice(0, 32)}`;

export interface Guests {
  /** Adds a guest who came with a key, and without a sign-in. */
  add(guest: string, network: string): void;
  /** Writes down that the guest is still there, once a minute at most. */
  markSeen(guest: string): void;
  rename(guest: string, name: string): void;
  /** Whether the guest came before. */
  isKnown(guest: string): boolean;
  /** Keeps which member has the guest's key in their app. */
  linkAccount(guest: string, account: string): void;
}

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
/**
 * Keys cost nothing: anyone who makes up more within an hour, from one network or for one account, doesn't fill the
 * disk.
 */
const MOST_NEW = 1000;
/** What guests are called until they say their name. */
export const NAMELESS = 'Gast';

const STEPS = [
  `CREATE TABLE guests (
    id TEXT PRIMARY KEY, name TEXT NOT NULL, seen INTEGER NOT NULL,
    -- The name in small letters, and the id: what can be searched for.
    words TEXT NOT NULL
  ) WITHOUT ROWID;
  CREATE INDEX guests_seen ON guests (seen);
  -- So that nobody who was shut out goes on as a guest of the same app.
  CREATE TABLE guest_accounts (
    guest TEXT NOT NULL, account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, PRIMARY KEY (guest, account)
  ) WITHOUT ROWID;
  CREATE INDEX guest_accounts_of ON guest_accounts (account);`,
];

export const migrateGuests = (database: Ground['database']): void => migrate(database, 'guests', STEPS);

export function openGuests({ database, clock }: Pick<Ground, 'database' | 'clock'>): Guests {
  const insert = database.prepare(
    'INSERT INTO guests VALUES (?1, ?2, ?3, ?4) ON CONFLICT (id) DO UPDATE SET seen = excluded.seen',
  );
  const saveSeen = database.prepare('UPDATE guests SET seen = ? WHERE id = ?');
  const saveName = database.prepare('UPDATE guests SET name = ?1, words = ?2 WHERE id = ?3 AND name <> ?1');
  const find = database.prepare('SELECT 1 FROM guests WHERE id = ?');
  const belong = database.prepare('INSERT OR IGNORE INTO guest_accounts VALUES (?, ?)');
  const written = createExpiringMap<true>(clock, MINUTE);
  const newOnes = createRateLimit(clock, MOST_NEW, HOUR);
  const wordsOf = (name: string, guest: string) => `${small(name)} ${guest}`;
  function once(guest: string, run: () => unknown): void {
    if (written.get(guest)) return;
    written.set(guest, true);
    unlessFull(run);
  }

  const guests: Guests = {
    add(guest, network) {
      const isNew = !guests.isKnown(guest);
      if (isNew && newOnes.isReached(network)) return;
      once(guest, () => {
        insert.run(guest, NAMELESS, clock.now(), wordsOf(NAMELESS, guest));
        if (isNew) newOnes.count(network);
      });
    },
    markSeen: (guest) => once(guest, () => saveSeen.run(clock.now(), guest)),
    rename: (guest, name) => unlessFull(() => saveName.run(name, wordsOf(name, guest), guest)),
    isKnown: (guest) => find.get(guest) !== undefined,
    linkAccount(guest, account) {
      if (newOnes.isReached(account)) return;
      unlessFull(() => belong.run(guest, account).changes > 0 && newOnes.count(account));
    },
  };
  return guests;
}
