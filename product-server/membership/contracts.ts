// What somebody pays for every month, until it is ended. A contract that runs is renewed by itself, at the price of its
// order; each month has its booking and its invoice.
//
//   active ──(ended by its member, an operator, or with the account)──▶ canceled: lasts as long as it is paid
//     │ └────(the month that runs is given back)───────────────────────▶ refunded: over at once
//     ▼ falls due while nobody can use it   ▲ goes on, with a new month from that day
//   resting: nothing is charged, and nothing counts as paid ──(ended)──▶ canceled: over at once
import type { Provider } from '../../app/shared/console/billing-actions.ts';
import type { InvoiceParty } from '../../app/shared/membership/invoices.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { endOfMonths } from '../in-berlin.ts';
import { inTransaction } from '../migrations.ts';
import { newId } from '../new-id.ts';
import type { Access } from './access.ts';
import type { Invoices, Payer } from './invoices.ts';
import type { Restored } from './restored.ts';

export interface Contract extends Payer {
  readonly id: string;
  readonly provider: Provider;
  readonly monthly: number;
  readonly currency: string;
  /** Its months are counted from its first day, by the calendar of the invoices. */
  readonly began: number;
  readonly months: number;
  readonly paidUntil: number;
  /** `past_due`: it ran out when contracts weren't renewed yet. */
  readonly state: 'active' | 'resting' | 'canceled' | 'refunded' | 'past_due';
}

export interface Order extends Payer {
  readonly provider: Provider;
  readonly cents: number;
}

export interface Contracts {
  /** The newest contract of a member, or of an institution. */
  of(account: string, institution?: string): Contract | undefined;
  find(id: string): Contract | undefined;
  runs(contract: Contract | undefined): contract is Contract;
  /** Begins a contract that is paid for the first month. Gives the booking's id. */
  begin(order: Order, remote: string): string;
  /** Ends a contract: it isn't renewed any more. */
  end(id: string): void;
  /** Gives a payment back, and ends the contract when it was for the month that runs. Tells whether it did. */
  refund(booking: string, reason: string): boolean;
  /** Renews the next contract that is due, if there is one, or lets it rest. */
  renewNext(): boolean;
  /** Renews all contracts that are due, without a charge: this server begins with a backup. */
  renewUncharged(): void;
  /** What this account pays for may go on: somebody was let in again. */
  lookAgain(account: string): void;
  /** What an institution pays in a month while its contract runs, in cents. */
  paidFor(institution: string): number;
}

const SECOND = 1000;

/** Whether the contract goes on by itself, now or once its payer can use it again. */
export const renewsItself = (contract: Contract | undefined): contract is Contract =>
  contract?.state === 'active' || contract?.state === 'resting';

/** For queries: whether a row of `contracts` runs. The next second renews those that are due. */
export const runsAt = (now: string): string =>
  `(contracts.state = 'active' OR contracts.state = 'canceled' AND contracts.paid_until > ${now})`;

const COLUMNS = `id, account, institution, organization, provider, monthly, currency, began, months,
  paid_until AS paidUntil, state`;

export function createContracts(
  { database, clock, accounts }: Pick<Ground, 'database' | 'clock' | 'accounts'>,
  invoices: Invoices,
  customerOf: (payer: Payer) => InvoiceParty,
  access: Access,
  restored: () => Pick<Restored, 'at'>,
): Contracts {
  const byId = database.prepare(`SELECT ${COLUMNS} FROM contracts WHERE id = ?`);
  const findNewest = database.prepare(
    `SELECT ${COLUMNS} FROM contracts WHERE account = ? AND ifnull(institution, '') = ?
      ORDER BY state IN ('active', 'resting') DESC, began DESC LIMIT 1`,
  );
  const findMonthly = database.prepare(
    `SELECT monthly FROM contracts WHERE institution = ? AND ${runsAt('?')} ORDER BY began DESC LIMIT 1`,
  );
  const findDue = database.prepare(
    `SELECT ${COLUMNS} FROM contracts WHERE state = 'active' AND paid_until <= ? ORDER BY paid_until LIMIT 1`,
  );
  const findAwake = database.prepare(
    `SELECT ${COLUMNS} FROM contracts WHERE state = 'resting' AND wakes <= ? ORDER BY wakes LIMIT 1`,
  );
  const letRest = database.prepare("UPDATE contracts SET state = 'resting', wakes = ? WHERE id = ?");
  const wake = database.prepare("UPDATE contracts SET wakes = 0 WHERE account = ? AND state = 'resting'");
  const wakeInstitutions = database.prepare(
    "UPDATE contracts SET wakes = 0 WHERE state = 'resting' AND wakes IS NULL AND institution IS NOT NULL",
  );
  const insert = database.prepare(
    `INSERT INTO contracts (id, account, institution, organization, provider, monthly, currency, began, months, paid_until,
      state) VALUES (?, ?, ?, ?, ?, ?, 'EUR', ?, 1, ?, 'active')`,
  );
  const renew = database.prepare(
    "UPDATE contracts SET state = 'active', began = ?, months = ?, paid_until = ? WHERE id = ?",
  );
  const end = database.prepare(
    "UPDATE contracts SET state = 'canceled' WHERE id = ? AND state IN ('active', 'resting', 'past_due')",
  );
  const endRefunded = database.prepare("UPDATE contracts SET state = 'refunded', paid_until = ? WHERE id = ?");
  const endAll = database.prepare(
    `UPDATE contracts SET state = 'canceled', paid_until = min(paid_until, ?1)
      WHERE account = ?2 AND state IN ('active', 'resting', 'canceled')`,
  );
  const choose = database.prepare(
    `INSERT INTO memberships (account, subscription) VALUES (?, ?)
      ON CONFLICT DO UPDATE SET subscription = excluded.subscription`,
  );
  accounts.whenRemoved((id) => void endAll.run(clock.now(), id));
  const contractIn = (row: unknown) => row as Contract | undefined;

  /** Until the first look, nobody knows whether the pilot was on before the start. */
  let wasPilot = true;
  function wakeAfterPilot(): void {
    const isPilot = access.isPilot();
    if (wasPilot && !isPilot) wakeInstitutions.run();
    wasPilot = isPilot;
  }

  const nextDue = () => contractIn(findDue.get(clock.now()) ?? findAwake.get(clock.now()));
  /** Renews a contract. Where nobody knows whether the month was paid, it isn't charged. */
  function goOn(contract: Contract, isCharged: boolean): void {
    const now = clock.now();
    const opens = access.opensAt(contract);
    if (opens === null || opens > now) return void letRest.run(opens, contract.id);
    // A block may have come and gone while the server was off.
    const wasOut = contract.state === 'resting' || opens > contract.paidUntil;
    const next = nextMonth(contract, wasOut, now, isCharged);
    inTransaction(database, () => {
      renew.run(next.began, next.months, next.until, contract.id);
      if (!isCharged) return;
      const [customer, remote] = [customerOf(contract), `in_test${newId()}`];
      invoices.charge({ ...contract, ...next, contract: contract.id, remote, gross: contract.monthly, customer });
    });
  }

  const contracts: Contracts = {
    of: (account, institution = '') => contractIn(findNewest.get(account, institution)),
    find: (id) => contractIn(byId.get(id)),
    runs: (contract): contract is Contract =>
      contract?.state === 'active' || (contract?.state === 'canceled' && contract.paidUntil > clock.now()),
    begin(order, remote) {
      const { account, institution, organization, provider, cents } = order;
      const [id, from] = [newId(), clock.now()];
      const until = endOfMonths(from, 1);
      return inTransaction(database, () => {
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
      return inTransaction(database, () => {
        invoices.refund(booking, reason);
        const paid = contracts.find(contract ?? '');
        const isOver = paid !== undefined && Number(periodEnd) > now && contracts.runs(paid);
        if (isOver) endRefunded.run(now, paid.id);
        return isOver;
      });
    },
    renewNext() {
      // Until it is known what a lost server may have charged, nobody pays.
      const { at } = restored();
      wakeAfterPilot();
      const contract = nextDue();
      const now = clock.now();
      if (contract) goOn(contract, !mayBePaid(contract, at, now));
      return contract !== undefined;
    },
    renewUncharged() {
      for (let contract = nextDue(); contract; contract = nextDue()) goOn(contract, false);
    },
    lookAgain: (account) => void wake.run(account),
    paidFor: (institution) => Number(findMonthly.get(institution, clock.now())?.monthly ?? 0),
  };
  return contracts;
}

/**
 * Whether the contract has rested since before a backup came into the place of a lost server, which may have let its
 * payer in, and charged.
 */
const mayBePaid = ({ state, paidUntil }: Contract, restored: number, now: number) =>
  state === 'resting' && paidUntil <= restored && now < endOfMonths(restored, 1);

interface Month {
  readonly began: number;
  readonly months: number;
  readonly from: number;
  readonly until: number;
}

/** Gives the month that comes next. The months of somebody who was shut out are counted anew, from today. */
function nextMonth(
  { began, months: before, paidUntil }: Contract,
  wasOut: boolean,
  now: number,
  isCharged: boolean,
): Month {
  let months = before + 1;
  // The server was off for several months: nobody pays for those.
  if (wasOut || (isCharged && endOfMonths(began, months) <= now)) {
    return { began: now, months: 1, from: now, until: endOfMonths(now, 1) };
  }
  while (endOfMonths(began, months) <= now) months++;
  // Invoices name whole days: none of them belongs to two.
  return { began, months, from: paidUntil + SECOND, until: endOfMonths(began, months) };
}

/** Refuses a second contract beside one that runs, or rests. */
export function refuseRunning(contracts: Contracts, { account, institution }: Payer): void {
  const contract = contracts.of(account, institution ?? undefined);
  if (contract?.state === 'resting') {
    throw new Refused('Deine Mitgliedschaft ruht. Kündige sie, bevor du eine neue bestellst.', 409);
  }
  if (contracts.runs(contract)) {
    throw new Refused('Du hast schon eine laufende Mitgliedschaft.', 409);
  }
}
