// Who has shown who they are, and what they have paid for. Neither counts before its provider has confirmed it.
import type { InvoiceParty } from '../../app/shared/membership/invoices.ts';
import {
  type BillingCustomer,
  MEMBERSHIP_PRICE,
  type MembershipStatus,
} from '../../app/shared/membership/memberships.ts';
import { monthsAfter } from '../../app/shared/months-after.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { newId } from '../new-id.ts';
import { seconds } from '../seconds.ts';
import { allOrNone } from '../tables.ts';
import type { Invoices } from './invoices.ts';
import { operator } from './operator.ts';
import { growMembership } from './tables.ts';

export interface Subscriptions {
  statusOf(account: string): NonNullable<MembershipStatus['membership']>;
  /** At the provider, or by people of ours. Refuses who is known already. */
  askForCheck(account: string, by: 'pending' | 'requested'): void;
  /** Refuses a second subscription beside one that runs. */
  refuseRunning(account: string): void;
  cancel(account: string, subscription: string): void;
  customerOf(account: string): InvoiceParty;
  saveCustomer(account: string, customer: BillingCustomer): void;
  // For the provider alone.
  confirmIdentity(account: string): void;
  confirmPayment(account: string, payment: string): void;
}

const VAT = 1900;
const SELLER: InvoiceParty = { name: 'Tivora' };

export function createSubscriptions(
  { database, clock, accounts }: Pick<Ground, 'database' | 'clock' | 'accounts'>,
  invoices: Invoices,
): Subscriptions {
  growMembership(database);
  const find = database.prepare('SELECT * FROM memberships WHERE account = ?');
  const identify = database.prepare(
    `INSERT INTO memberships (account, identity) VALUES (?, ?)
      ON CONFLICT DO UPDATE SET identity = excluded.identity`,
  );
  const pay = database.prepare(
    `INSERT INTO memberships (account, subscription, paidUntil) VALUES (?, ?, ?)
      ON CONFLICT DO UPDATE SET subscription = excluded.subscription, paidUntil = excluded.paidUntil, ending = 0`,
  );
  const end = database.prepare('UPDATE memberships SET ending = 1 WHERE account = ? AND subscription = ?');
  const customer = database.prepare('SELECT customer FROM billing_customers WHERE account = ?');
  const keepCustomer = database.prepare('INSERT OR REPLACE INTO billing_customers VALUES (?, ?)');

  function termOf(account: string) {
    const { subscription = null, paidUntil = 0, ending = 0, identity = 'none' } = find.get(account) ?? {};
    const runs = Number(paidUntil) > clock.now();
    return { subscription, paidUntil: Number(paidUntil), ending: ending === 1, identity: String(identity), runs };
  }

  const subscriptions: Subscriptions = {
    statusOf(account) {
      const { subscription, paidUntil, ending, identity, runs } = termOf(account);
      const lapsed = ending ? 'canceled' : 'past_due';
      return {
        identity: { status: identity },
        subscription: subscription
          ? {
              id: String(subscription),
              status: runs ? 'active' : lapsed,
              cancelAtPeriodEnd: runs && ending,
              paidUntil: seconds(paidUntil),
            }
          : { status: 'none' },
        verified: runs && identity === 'verified',
        ready: !runs,
        priceCents: MEMBERSHIP_PRICE,
        currency: 'EUR',
      };
    },
    askForCheck(account, by) {
      const { identity } = termOf(account);
      if (identity === 'verified') throw new Refused('Deine Identität ist schon bestätigt.', 409);
      // Who asked people of ours waits for them, also while the provider looks.
      if (identity !== 'requested') identify.run(account, by);
    },
    refuseRunning(account) {
      if (termOf(account).runs) throw new Refused('Du hast schon eine laufende Mitgliedschaft.', 409);
    },
    cancel(account, subscription) {
      if (end.run(account, subscription).changes === 0) throw new Refused('Dieses Abo gibt es nicht mehr.', 404);
    },
    customerOf(account) {
      const row = customer.get(account);
      if (row) return JSON.parse(String(row.customer));
      const { profile, email = '' } = accounts.find(account) ?? {};
      if (!profile) return {};
      const { firstName, lastName, street, houseNumber, postalCode: postal, city } = profile;
      return { name: `${firstName} ${lastName}`, address: `${street} ${houseNumber}`.trim(), postal, city, email };
    },
    saveCustomer: (account, customer) => void keepCustomer.run(account, JSON.stringify(customer)),
    confirmIdentity: (account) => void identify.run(account, 'verified'),
    confirmPayment(account, payment) {
      subscriptions.refuseRunning(account);
      const now = clock.now();
      const paidUntil = monthsAfter(now, 1);
      const net = Math.round(MEMBERSHIP_PRICE / (1 + VAT / 10_000));
      allOrNone(database, () => {
        pay.run(account, newId(), paidUntil);
        invoices.add(account, {
          kind: 'invoice',
          created: seconds(now),
          period_start: seconds(now),
          period_end: seconds(paidUntil),
          provider: 'Stripe',
          mode: 'test',
          external: payment,
          net,
          tax: MEMBERSHIP_PRICE - net,
          gross: MEMBERSHIP_PRICE,
          vat_bps: VAT,
          currency: 'EUR',
          seller: operator() ?? SELLER,
          customer: subscriptions.customerOf(account),
        });
      });
    },
  };
  return subscriptions;
}
