// Institutions and their representatives. Anyone who enters one owns it; others are invited, and accept for themselves.
import { isDeepStrictEqual } from 'node:util';
import { MOST_SEATS, SEAT_STEP } from '../../app/shared/console/billing-actions.ts';
import {
  type Institution,
  type InstitutionColor,
  type InstitutionFacts,
  MEMBER_PAGE,
  type PilotState,
  type Representative,
  SUSPENDED,
} from '../../app/shared/membership/institutions.ts';
import type { Text } from '../../app/shared/texts/sources.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { fingerprintOf } from '../fingerprint.ts';
import { inTransaction } from '../migrations.ts';
import { newId } from '../new-id.ts';
import { changedMeanwhile } from '../settings.ts';
import { SELF_DECLARED, VERIFIED } from './badges.ts';
import type { BillingValues } from './billing-settings.ts';

export interface Institutions {
  of(account: string, memberOffset: number): Institution[];
  pilot(): PilotState;
  /** Refuses while no new institutions are taken in. */
  refuseNew(): void;
  create(account: string, facts: InstitutionFacts): void;
  /** Gives an institution to its owner. Like the next three, it refuses everybody else. */
  owned(id: string | undefined, account: string): OwnedInstitution;
  save(id: string, account: string, facts: InstitutionFacts): void;
  invite(id: string, account: string, username: string): void;
  remove(id: string, account: string, representative: string): void;
  accept(id: string, account: string): void;
  seatsOf(id: string): number;
  /**
   * For operators. Gives the state before. Refuses operators who saw an older `revisionOf` the institution, where that
   * is known.
   */
  decide(id: string, state: InstitutionState, seen?: string): InstitutionState;
}

export interface OwnedInstitution {
  readonly id: string;
  readonly name: string;
  readonly employees: number;
  readonly status: InstitutionState['status'];
  readonly seats: number;
}

/** What an institution pays decides how many may speak for it. */
export interface Terms {
  /** What the owners of the server have set. */
  now(): Pick<BillingValues, 'pilotFree' | 'companyMaxSeats' | 'registrationEnabled'>;
  /** What the institution pays in a month, in cents. */
  paidMonthly(institution: string): number;
  /** To be called when an institution is suspended or let in again: what its owner pays for follows. */
  accessChanged(owner: string): void;
}

/** What operators decide. */
export interface InstitutionState {
  readonly verified: boolean;
  readonly status: 'active' | 'suspended';
  readonly color: InstitutionColor;
}

/** The name is part of it: one that comes later was checked by nobody. */
export const revisionOf = ({ name, kind, verified, status, color }: Readonly<Record<string, unknown>>): string =>
  fingerprintOf(name, kind, verified, status, color);

/** Tells what it costs to speak for an institution. Where owners let in fewer than ten, no number is promised. */
function priceIn({ pilotFree, companyMaxSeats }: ReturnType<Terms['now']>): Text {
  const isUsual = companyMaxSeats === MOST_SEATS;
  if (pilotFree) {
    return isUsual
      ? 'Kostenloser Pilotbetrieb: bis zu zehn Vertreter, ohne Zahlung und ohne Abonnement.'
      : 'Kostenloser Pilotbetrieb, ohne Zahlung und ohne Abonnement.';
  }
  return isUsual
    ? 'Je volle 1.000 Euro bezahlter Monatsgebühr ist ein Vertreterzugang enthalten, höchstens zehn.'
    : 'Je volle 1.000 Euro bezahlter Monatsgebühr ist ein Vertreterzugang enthalten, bis zu einer Höchstzahl.';
}

const alreadySpeaks = () => new Refused('Du vertrittst schon eine Institution.', 409);

export function createInstitutions(
  { database, accounts, blockedPeople }: Pick<Ground, 'database' | 'accounts' | 'blockedPeople'>,
  terms: Terms,
): Institutions {
  const byId = database.prepare('SELECT * FROM institutions WHERE id = ?');
  const findOfAccount = database.prepare(
    `SELECT institutions.*, representatives.status AS joined FROM representatives JOIN institutions ON institutions.id = institution
      WHERE account = ? ORDER BY number`,
  );
  const findActive = database.prepare("SELECT 1 FROM representatives WHERE account = ? AND status = 'active'");
  const insert = database.prepare(
    'INSERT INTO institutions (id, owner, name, kind, employees, color) VALUES (?, ?, ?, ?, ?, ?)',
  );
  // Operators have checked that institution, and no other: a new name or kind ends the check.
  const update = database.prepare(
    `UPDATE institutions SET verified = verified AND name = ?1 AND kind = ?2, name = ?1, kind = ?2, employees = ?3,
      color = ?4 WHERE id = ?5`,
  );
  // The next invoice names the institution as it is called now.
  const rename = database.prepare('UPDATE contracts SET organization = ? WHERE institution = ?');
  const renameOrders = database.prepare(
    "UPDATE orders SET organization = ? WHERE account = ? AND institution = ? AND state = 'pending'",
  );
  const decide = database.prepare('UPDATE institutions SET verified = ?, status = ?, color = ? WHERE id = ?');
  const listRepresentatives = database.prepare(
    `SELECT account AS id, username, status FROM representatives JOIN accounts ON accounts.id = account
      WHERE institution = ? ORDER BY number LIMIT ${MEMBER_PAGE + 1} OFFSET ?`,
  );
  const countRepresentatives = database.prepare('SELECT count(*) AS count FROM representatives WHERE institution = ?');
  const join = database.prepare('INSERT INTO representatives (institution, account, status) VALUES (?, ?, ?)');
  const find = database.prepare('SELECT status FROM representatives WHERE institution = ? AND account = ?');
  const accept = database.prepare("UPDATE representatives SET status = 'active' WHERE institution = ? AND account = ?");
  const remove = database.prepare('DELETE FROM representatives WHERE institution = ? AND account = ?');

  function seatsOf(id: string): number {
    const { pilotFree, companyMaxSeats } = terms.now();
    return pilotFree
      ? companyMaxSeats
      : Math.min(companyMaxSeats, Math.max(1, Math.floor(terms.paidMonthly(id) / SEAT_STEP)));
  }

  function representativesOf(id: string, owner: unknown, offset: number) {
    const rows = listRepresentatives.all(id, offset);
    const members = rows.slice(0, MEMBER_PAGE).map(
      (row): Representative => ({
        id: String(row.id),
        username: String(row.username),
        role: row.id === owner ? 'owner' : 'representative',
        status: row.status === 'active' ? 'active' : 'invited',
      }),
    );
    return { members, membersMore: rows.length > MEMBER_PAGE };
  }

  const institutions: Institutions = {
    of: (account, memberOffset) =>
      findOfAccount.all(account).map(({ owner, joined, verified, status, ...row }) => {
        const facts = row as unknown as InstitutionFacts & { readonly id: string };
        const canManage = owner === account;
        return {
          ...facts,
          public: { verificationLabel: verified ? VERIFIED : SELF_DECLARED },
          ...(status === 'suspended' && { suspended: true }),
          membershipStatus: joined === 'active' ? 'active' : 'invited',
          canManage,
          memberOffset: canManage ? memberOffset : 0,
          ...(canManage ? representativesOf(facts.id, owner, memberOffset) : { members: [], membersMore: false }),
          billing: { note: priceIn(terms.now()) },
        };
      }),
    pilot: () => (terms.now().pilotFree ? {} : { pilotEnded: true }),
    refuseNew() {
      if (!terms.now().registrationEnabled) throw new Refused('Gerade nehmen wir keine neuen Institutionen auf.', 409);
    },
    create(account, facts) {
      const { name, kind, employees, color } = facts;
      const made = findOfAccount.all(account).find((row) => row.owner === account && row.name === name);
      // After a lost answer, the same request comes again.
      if (made) return institutions.save(String(made.id), account, facts);
      institutions.refuseNew();
      if (findActive.get(account)) throw alreadySpeaks();
      const id = newId();
      inTransaction(database, () => {
        insert.run(id, account, name, kind, employees, color);
        join.run(id, account, 'active');
        accounts.reread(account);
      });
    },
    owned(id, account) {
      const row = byId.get(id ?? '');
      if (row?.owner !== account) throw new Refused('Das kann nur, wer die Institution verwaltet.', 403);
      return { ...(row as unknown as OwnedInstitution), seats: seatsOf(String(id)) };
    },
    save(id, account, { name, kind, employees, color }) {
      institutions.owned(id, account);
      inTransaction(database, () => {
        update.run(name, kind, employees, color, id);
        rename.run(name, id);
        renameOrders.run(name, account, id);
      });
    },
    invite(id, account, username) {
      const { seats, status } = institutions.owned(id, account);
      if (status === 'suspended') throw new Refused(SUSPENDED, 403);
      const invited = accounts.named(username)?.id;
      if (!invited) throw new Refused('Dieses Konto gibt es nicht.', 404);
      if (find.get(id, invited)) return;
      if (blockedPeople.between(`u:${account}`, `u:${invited}`)) {
        throw new Refused('Diese Person nimmt gerade keine Einladungen an.', 403);
      }
      if (Number(countRepresentatives.get(id)?.count) >= seats) {
        throw new Refused('Für diese Institution sind keine weiteren Vertreter vorgesehen.', 409);
      }
      join.run(id, invited, 'invited');
      accounts.reread(invited);
    },
    remove(id, account, representative) {
      institutions.owned(id, account);
      if (representative === account) throw new Refused('Wer die Institution verwaltet, bleibt ihr Vertreter.', 409);
      remove.run(id, representative);
      accounts.reread(representative);
    },
    accept(id, account) {
      const status = find.get(id, account)?.status;
      if (!status) throw new Refused('Diese Einladung gibt es nicht mehr.', 404);
      // After a lost answer, the same request comes again.
      if (status === 'active') return;
      if (findActive.get(account)) throw alreadySpeaks();
      accept.run(id, account);
    },
    seatsOf,
    decide(id, { verified, status, color }, seenRevision) {
      const row = byId.get(id);
      if (!row) throw Refused.of('Diese Institution gibt es nicht mehr.', 404);
      const stateBefore = { verified: row.verified === 1, status: row.status, color: row.color } as InstitutionState;
      // After a lost answer, the same decision comes again.
      if (isDeepStrictEqual(stateBefore, { verified, status, color })) return stateBefore;
      if (seenRevision !== undefined && seenRevision !== revisionOf(row)) throw changedMeanwhile();
      inTransaction(database, () => {
        decide.run(Number(verified), status, color, id);
        if (status !== stateBefore.status) terms.accessChanged(String(row.owner));
      });
      return stateBefore;
    },
  };
  return institutions;
}
