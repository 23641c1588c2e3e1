// What somebody pays for every month, until it is ended. A contract that runs is renewed by itself, at the price of its
// order; each month has its booking and its invoice.
//
//   active ──(ended by its member, an operator, or with the account)──▶ canceled: lasts as long as it is paid
//     └──────(the month that runs is given back)───────────────────────▶ refunded: over at once
import type { Provider } from '../../app/shared/console/billing-actions.ts';
import type { InvoiceParty } from '../../app/shared/membership/invoices.ts';
import { monthsAfter } from '../../app/shared/months-after.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { newId } from '../new-id.ts';
import { allOrNone } from '../tables.ts';
import type { Invoices, Payer } from './invoices.ts';
import { growMembership } from './tables.ts';

export interface Contract extends Payer {
  readonly id: string;
  readonly provider: Provider;
  readonly monthly: number;
  readonly currency: string;
  /** Its months are counted from its first day. */
  readonly began: number;
  readonly months: number;
  readonly paidUntil: number;
  /** `past_due`: it ran out when contracts weren't renewed yet. */
  readonly state: 'active' | 'canceled' | 'refunded' | 'past_due';
}

export interface Order extends Payer {
  readonly provider: Provider;
  readonly cents: number;
}

export interface Contracts {
  /** The newest of a member, or of an institution. */
  of(account: string, institution?: string): Contract | undefined;
  find(id: string): Contract | undefined;
  runs(contract: Contract | undefined): contract is Contract;
  /** It is paid for the first month. Gives the booking's id. */
  begin(order: Order, remote: string): string;
  /** It isn't renewed any more. */
  end(id: string): void;
  /** Gives a payment back, and ends the contract when it was for the month that runs. Tells whether it did. */
  refund(booking: string, reason: string): boolean;
  /** Renews the next one that is due, if there is one. */
  renewNext(): boolean;
  /** In cents a month, while it runs. */
  paidFor(institution: string): number;
}

/** For queries: whether a row of `contracts` runs. The next second renews those that are due. */
export const runsAt = (now: string): string =>
  `(contracts.state = 'active' OR contracts.state = 'canceled' AND contracts.paid_until > ${now})`;

const COLUMNS = `id, account, institution, organization, provider, monthly, currency, began, months,
  paid_until AS paidUntil, state`;

export function createContracts(
  { database, clock, accounts }: Pick<Ground, 'database' | 'clock' | 'accounts'>,
  invoices: Invoices,
  customerOf: (payer: Payer) => InvoiceParty,
): Contracts {
  growMembership(database);
  const byId = database.prepare(`SELECT ${COLUMNS} FROM contracts WHERE id = ?`);
  const newest = database.prepare(
    `SELECT ${COLUMNS} FROM contracts WHERE account = ? AND ifnull(institution, '') = ?
      ORDER BY state = 'active' DESC, began DESC LIMIT 1`,
  );
  const paid = database.prepare(
    `SELECT monthly FROM contracts WHERE institution = ? AND ${runsAt('?')} ORDER BY began DESC LIMIT 1`,
  );
  const due = database.prepare(
    `SELECT ${COLUMNS} FROM contracts WHERE state = 'active' AND paid_until <= ? ORDER BY paid_until LIMIT 1`,
  );
  const insert = database.prepare(
    `INSERT INTO contracts (id, account, institution, organization, provider, monthly, currency, began, months, paid_until,
      state) VALUES (?, ?, ?, ?, ?, ?, 'EUR', ?, 1, ?, 'active')`,
  );
  const renew = database.prepare('UPDATE contracts SET began = ?, months = ?, paid_until = ? WHERE id = ?');
  const end = database.prepare(
    "UPDATE contracts SET state = 'canceled' WHERE id = ? AND state IN ('active', 'past_due')",
  );
  const over = database.prepare("UPDATE contracts SET state = 'refunded', paid_until = ? WHERE id = ?");
  const endAll = database.prepare(
    `UPDATE contracts SET state = 'canceled', paid_until = min(paid_until, ?1)
      WHERE account = ?2 AND state IN ('active', 'canceled')`,
  );
  const choose = database.prepare(
    `INSERT INTO memberships (account, subscription) VALUES (?, ?)
      ON CONFLICT DO UPDATE SET subscription = excluded.subscription`,
  );
  accounts.whenRemoved((id) => void endAll.run(clock.now(), id));
  const contractIn = (row: unknown) => row as Contract | undefined;

  const contracts: Contracts = {
    of: (account, institution = '') => contractIn(newest.get(account, institution)),
    find: (id) => contractIn(byId.get(id)),
    runs: (contract): contract is Contract =>
      contract?.state === 'active' || (contract?.state === 'canceled' && contract.paidUntil > clock.now()),
    begin(order, remote) {
      const { account, institution, organization, provider, cents } = order;
      const [id, from] = [newId(), clock.now()];
      const until = monthsAfter(from, 1);
      return allOrNone(database, () => {
        insert.run(id, account, institution, organization, provider, cents, from, until);
        if (!institution) choose.run(account, id);
        const customer = customerOf(order);
        return invoices.charge({ ...order, contract: id, remote, gross: cents, from, until, customer });
      });
    },
    end: (id) => void end.run(id),
    refund(booking, reason) {
      const { contract, periodEnd } = invoices.booking(booking) ?? {};
      const now = clock.now();
      return allOrNone(database, () => {
        invoices.refund(booking, reason);
        const paid = contracts.find(contract ?? '');
        const isOver = paid !== undefined && Number(periodEnd) > now && contracts.runs(paid);
        if (isOver) over.run(now, paid.id);
        return isOver;
      });
    },
    renewNext() {
      const now = clock.now();
      const contract = contractIn(due.get(now));
      if (!contract) return false;
      const { id, provider, monthly: gross } = contract;
      let { began, months, paidUntil: from } = contract;
      months += 1;
      // The server was off for several months: nobody pays for those.
      if (monthsAfter(began, months) <= now) [began, months, from] = [now, 1, now];
      const until = monthsAfter(began, months);
      allOrNone(database, () => {
        renew.run(began, months, until, id);
        const remote = `in_test${newId()}`;
        invoices.charge({
          ...contract,
          contract: id,
          provider,
          remote,
          gross,
          from,
          until,
          customer: customerOf(contract),
        });
      });
      return true;
    },
    paidFor: (institution) => Number(paid.get(institution, clock.now())?.monthly ?? 0),
  };
  return contracts;
}

/** Refuses a second one beside one that runs. */
export function refuseRunning(contracts: Contracts, { account, institution }: Payer): void {
  if (contracts.runs(contracts.of(account, institution ?? undefined))) {
    throw new Refused('Du hast schon eine laufende Mitgliedschaft.', 409);
  }
}
