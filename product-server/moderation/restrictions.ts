// People whom operators have shut out: an account (`u:` and its id) or a guest (`g:` and what is known of their key),
// with the reason and maybe an end. What holds for an account holds for the guests of its apps, too.
import type { Block } from '../../app/shared/console/users-actions.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { createExpiringMap } from '../expiring-map.ts';
import { inTransaction, migrate } from '../migrations.ts';
import { withoutLine } from '../networks.ts';
import { seconds } from '../seconds.ts';
import { createStoredEnds } from '../stored-ends.ts';

export interface Restriction {
  readonly reason: string;
  /** When the restriction ends; null while it has no end. */
  readonly until: number | null;
}

export interface Restrictions {
  of(person: string): Restriction | undefined;
  /** Gives whom to let in again, for this person to be let in: a guest may be out because of one account alone. */
  liftedAt(person: string): string;
  refuse(person: string): void;
  /** Shuts somebody out, in place of an earlier restriction. Gives everybody whom it concerns. */
  add(person: string, restriction: Restriction): readonly string[];
  /**
   * Lifts all that keeps the person out: what holds for a guest because of an account, and closed networks, too. False
   * where nothing did any more.
   */
  lift(person: string): boolean;

  /** Where somebody comes from, as a mark that tells nobody the address. */
  comesFrom(person: string, network: string): void;
  /** For a day, no new guest comes in from where this person was last. False where nobody knows that. */
  closeNetwork(person: string): boolean;
  isClosed(network: string): boolean;
}

/** The restriction as operators read it. */
export const blockIn = (restriction: Restriction | undefined): { readonly block?: Block } => {
  if (!restriction) return {};
  const { reason, until } = restriction;
  return { block: { reason, ...(until !== null && { until: seconds(until) }) } };
};

const STEPS = [
  `CREATE TABLE restrictions (
    person TEXT PRIMARY KEY, reason TEXT NOT NULL, until INTEGER, created INTEGER NOT NULL, thisRun INTEGER NOT NULL
  ) WITHOUT ROWID`,
  `DELETE FROM restrictions WHERE thisRun = 1;
  ALTER TABLE restrictions DROP COLUMN thisRun;
  CREATE TABLE closed_networks (person TEXT PRIMARY KEY, network TEXT NOT NULL, until INTEGER NOT NULL) WITHOUT ROWID;
  CREATE INDEX closed_networks_at ON closed_networks (network);`,
];
const DAY = 86_400_000;

export const migrateRestrictions = (database: Ground['database']): void => migrate(database, 'restrictions', STEPS);

/** For queries: the person, and the accounts in whose apps this guest was. */
const CONCERNING = "(SELECT ?1 UNION ALL SELECT 'u:' || account FROM guest_accounts WHERE guest = ?1)";

const accountIn = (person: string) => (person.startsWith('u:') ? person.slice(2) : undefined);

export function openRestrictions({
  database,
  clock,
  accounts,
  membership,
}: Pick<Ground, 'database' | 'clock' | 'accounts' | 'membership'>): Restrictions {
  const find = database.prepare(
    `SELECT reason, until FROM restrictions WHERE person IN ${CONCERNING} AND (until IS NULL OR until > ?2)
      ORDER BY until IS NOT NULL, until DESC`,
  );
  const listPersons = database.prepare(
    `SELECT person FROM restrictions WHERE person IN ${CONCERNING} AND (until IS NULL OR until > ?2) LIMIT 2`,
  );
  const add = database.prepare('INSERT OR REPLACE INTO restrictions VALUES (?, ?, ?, ?)');
  const lift = database.prepare(`DELETE FROM restrictions WHERE person IN ${CONCERNING}`);
  const listConcerned = database.prepare(`SELECT person FROM restrictions WHERE person IN ${CONCERNING}`);
  const reopenNetworks = database.prepare(`DELETE FROM closed_networks WHERE person IN ${CONCERNING}`);
  const guestsOf = database.prepare('SELECT guest FROM guest_accounts WHERE account = ?');
  const close = database.prepare('INSERT OR REPLACE INTO closed_networks VALUES (?, ?, ?)');
  const findClosed = database.prepare('SELECT max(until) AS until FROM closed_networks WHERE network = ?');
  const networks = createExpiringMap<string>(clock, DAY);
  const ends = createStoredEnds(clock, DAY);

  const restrictions: Restrictions = {
    of: (person) => find.get(person, clock.now()) as Restriction | undefined,
    liftedAt(person) {
      const [first, second] = listPersons.all(person, clock.now());
      return first && !second ? String(first.person) : person;
    },
    refuse(person) {
      if (!restrictions.of(person)) return;
      throw new Refused(
        'Dein Zugang ist gesperrt. Den Grund und deinen Einspruch findest du unter „Sperre & Einspruch“.',
        403,
      );
    },
    add(person, { reason, until }) {
      const account = accountIn(person);
      inTransaction(database, () => {
        add.run(person, reason, until, clock.now());
        if (account === undefined) return;
        accounts.shutOut(account);
        membership.accessChanged(account);
      });
      if (account === undefined) return [person];
      return [person, ...guestsOf.all(account).map(({ guest }) => String(guest))];
    },
    lift: (person) =>
      inTransaction(database, () => {
        // A guest may be out because of accounts.
        const concerned = listConcerned.all(person).map((row) => accountIn(String(row.person)));
        lift.run(person);
        const reopened = Number(reopenNetworks.run(person).changes);
        for (const account of concerned) if (account !== undefined) membership.accessChanged(account);
        return concerned.length + reopened > 0;
      }),
    comesFrom: (person, network) => networks.set(person, withoutLine(network)),
    closeNetwork(person) {
      const network = networks.get(person);
      if (network !== undefined) close.run(person, network, ends.begin(network));
      return network !== undefined;
    },
    isClosed(given) {
      const network = withoutLine(given);
      return !ends.isOver(network, Number(findClosed.get(network)?.until ?? 0));
    },
  };
  accounts.whenSigningIn(({ id }) => restrictions.refuse(`u:${id}`));
  accounts.whenRemoved((id) => void restrictions.lift(`u:${id}`));
  return restrictions;
}
