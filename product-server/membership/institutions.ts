// Institutions and who speaks for them. Whoever enters one owns it; the others are invited, and accept for themselves.
import {
  type Institution,
  type InstitutionFacts,
  MEMBER_PAGE,
  type Representative,
} from '../../app/shared/membership/institutions.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { newId } from '../new-id.ts';
import { allOrNone } from '../tables.ts';
import { growMembership } from './tables.ts';

export interface Institutions {
  of(account: string, memberOffset: number): Institution[];
  create(account: string, facts: InstitutionFacts): void;
  /** Its owner's alone, as are the next two; others are refused. */
  owned(id: string | undefined, account: string): { readonly name: string; readonly seats: number };
  save(id: string, account: string, facts: InstitutionFacts): void;
  invite(id: string, account: string, username: string): void;
  remove(id: string, account: string, representative: string): void;
  accept(id: string, account: string): void;
}

/** What an institution pays decides how many may speak for it. */
export interface Terms {
  /** Nothing costs anything yet. */
  readonly pilot: boolean;
  /** In cents. */
  paidMonthly(institution: string): number;
}

const PILOT: Terms = { pilot: true, paidMonthly: () => 0 };
const MOST_SEATS = 10;
const SEAT = 100_000;

const taken = () => new Refused('Du vertrittst schon eine Institution.', 409);

export function createInstitutions(
  { database, accounts, blocks }: Pick<Ground, 'database' | 'accounts' | 'blocks'>,
  terms: Terms = PILOT,
): Institutions {
  growMembership(database);
  const byId = database.prepare('SELECT name, owner FROM institutions WHERE id = ?');
  const ofAccount = database.prepare(
    `SELECT institutions.*, status FROM representatives JOIN institutions ON institutions.id = institution
      WHERE account = ? ORDER BY number`,
  );
  const speaks = database.prepare("SELECT 1 FROM representatives WHERE account = ? AND status = 'active'");
  const insert = database.prepare('INSERT INTO institutions VALUES (?, ?, ?, ?, ?, ?)');
  const update = database.prepare('UPDATE institutions SET name = ?, kind = ?, employees = ?, color = ? WHERE id = ?');
  const page = database.prepare(
    `SELECT account AS id, username, status FROM representatives JOIN accounts ON accounts.id = account
      WHERE institution = ? ORDER BY number LIMIT ${MEMBER_PAGE + 1} OFFSET ?`,
  );
  const count = database.prepare('SELECT count(*) AS count FROM representatives WHERE institution = ?');
  const join = database.prepare('INSERT INTO representatives (institution, account, status) VALUES (?, ?, ?)');
  const find = database.prepare('SELECT status FROM representatives WHERE institution = ? AND account = ?');
  const accept = database.prepare("UPDATE representatives SET status = 'active' WHERE institution = ? AND account = ?");
  const remove = database.prepare('DELETE FROM representatives WHERE institution = ? AND account = ?');

  const seatsOf = (id: string) =>
    terms.pilot ? MOST_SEATS : Math.min(MOST_SEATS, Math.max(1, Math.floor(terms.paidMonthly(id) / SEAT)));

  function representativesOf(id: string, owner: unknown, offset: number) {
    const rows = page.all(id, offset);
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
      ofAccount.all(account).map(({ owner, status, ...row }) => {
        const facts = row as unknown as InstitutionFacts & { readonly id: string };
        const canManage = owner === account;
        return {
          ...facts,
          public: { verificationLabel: 'Selbstauskunft' },
          membershipStatus: status === 'active' ? 'active' : 'invited',
          canManage,
          memberOffset: canManage ? memberOffset : 0,
          ...(canManage ? representativesOf(facts.id, owner, memberOffset) : { members: [], membersMore: false }),
          billing: {
            note: terms.pilot
              ? 'Kostenloser Pilotbetrieb: bis zu zehn Vertreter, ohne Zahlung und ohne Abonnement.'
              : 'Je volle 1.000 Euro bezahlter Monatsgebühr ist ein Vertreterzugang enthalten, höchstens zehn.',
          },
        };
      }),
    create(account, { name, kind, employees, color }) {
      if (speaks.get(account)) throw taken();
      const id = newId();
      allOrNone(database, () => {
        insert.run(id, account, name, kind, employees, color);
        join.run(id, account, 'active');
        accounts.reread(account);
      });
    },
    owned(id, account) {
      const row = byId.get(id ?? '');
      if (row?.owner !== account) throw new Refused('Das kann nur, wer die Institution verwaltet.', 403);
      return { name: String(row.name), seats: seatsOf(id ?? '') };
    },
    save(id, account, { name, kind, employees, color }) {
      institutions.owned(id, account);
      update.run(name, kind, employees, color, id);
    },
    invite(id, account, username) {
      const { seats } = institutions.owned(id, account);
      const invited = accounts.named(username)?.id;
      if (!invited) throw new Refused('Dieses Konto gibt es nicht.', 404);
      if (find.get(id, invited)) return;
      if (blocks.between(`u:${account}`, `u:${invited}`)) {
        throw new Refused('Diese Person nimmt gerade keine Einladungen an.', 403);
      }
      if (Number(count.get(id)?.count) >= seats) {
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
      // Pressed again after a lost answer.
      if (status === 'active') return;
      if (speaks.get(account)) throw taken();
      accept.run(id, account);
    },
  };
  return institutions;
}
