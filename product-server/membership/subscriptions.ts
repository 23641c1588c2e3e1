// Members' identities, and what they have paid for. Neither counts before it is confirmed: by the provider, or, an
// identity, by operators.
import { fullName } from '../../app/shared/account/full-name.ts';
import { countryCode } from '../../app/shared/countries.ts';
import type { InvoiceParty } from '../../app/shared/membership/invoices.ts';
import {
  type BillingCustomer,
  MEMBERSHIP_PRICE,
  type MembershipStatus,
} from '../../app/shared/membership/memberships.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { seconds } from '../seconds.ts';
import { type Contract, type Contracts, renewsItself } from './contracts.ts';

type Subscription = NonNullable<NonNullable<MembershipStatus['membership']>['subscription']>;

/** What operators decide. */
export interface Decision {
  readonly status: 'verified' | 'rejected' | 'revoked';
  readonly reference: string;
  readonly reason: string;
}

export interface Subscriptions {
  statusOf(account: string): NonNullable<MembershipStatus['membership']>;
  /**
   * Asks for a check of the identity, by the provider or by operators. Refuses members whose identity is known already.
   */
  askForCheck(account: string, by: 'pending' | 'requested'): void;
  identityOf(account: string): string;
  /** Gives the state before, if there was a check. */
  decide(account: string, decision: Decision): string | undefined;
  /** Only the provider confirms identities like this. */
  confirmIdentity(account: string): void;
}

const PROVIDER = 'Stripe';

/** The protocol's name for a contract that rests. */
export const PAUSED = 'paused';

/** How a contract stands, in the words of the protocol. */
export function subscriptionOf(contracts: Contracts, contract: Contract | undefined): Subscription {
  if (!contract) return { status: 'none' };
  const { id, state, paidUntil } = contract;
  const runs = contracts.runs(contract);
  return {
    id,
    status: runs ? 'active' : state === 'resting' ? PAUSED : state,
    cancelAtPeriodEnd: runs && state === 'canceled',
    paidUntil: seconds(paidUntil),
  };
}

export function createSubscriptions(
  { database, clock }: Pick<Ground, 'database' | 'clock'>,
  contracts: Contracts,
): Subscriptions {
  const find = database.prepare('SELECT identity FROM memberships WHERE account = ?');
  const identify = database.prepare(
    `INSERT INTO memberships (account, identity, provider, checked) VALUES (?, ?, ?, ?)
      ON CONFLICT DO UPDATE SET identity = excluded.identity, provider = excluded.provider, checked = excluded.checked,
        reference = NULL, reason = NULL`,
  );
  const decide = database.prepare(
    'UPDATE memberships SET identity = ?, provider = NULL, reference = ?, reason = ?, checked = ? WHERE account = ?',
  );

  const subscriptions: Subscriptions = {
    statusOf(account) {
      const contract = contracts.of(account);
      const runs = contracts.runs(contract);
      const status = subscriptions.identityOf(account);
      return {
        identity: { status },
        subscription: subscriptionOf(contracts, contract),
        verified: runs && status === 'verified',
        ready: !runs && !renewsItself(contract),
        priceCents: MEMBERSHIP_PRICE,
        currency: 'EUR',
      };
    },
    identityOf: (account) => String(find.get(account)?.identity ?? 'none'),
    askForCheck(account, by) {
      const identity = subscriptions.identityOf(account);
      if (identity === 'verified') throw new Refused('Deine Identität ist schon bestätigt.', 409);
      // Anyone who asked operators waits for them, also while the provider looks.
      if (identity === 'requested') return;
      identify.run(account, by, by === 'pending' ? PROVIDER : null, clock.now());
    },
    decide(account, { status, reference, reason }) {
      const before = find.get(account)?.identity;
      if (before === undefined) return undefined;
      decide.run(status, reference, reason, clock.now(), account);
      return String(before);
    },
    confirmIdentity: (account) => void identify.run(account, 'verified', PROVIDER, clock.now()),
  };
  return subscriptions;
}

export interface Customers {
  /**
   * The customer as far as they are known. An institution is always named, beside any other name that its owner has
   * entered.
   */
  of(account: string, organization?: string | null): InvoiceParty;
  save(account: string, customer: BillingCustomer): void;
}

/** The customers to whom invoices are addressed. */
export function createCustomers({ database, accounts }: Pick<Ground, 'database' | 'accounts'>): Customers {
  const find = database.prepare('SELECT customer FROM billing_customers WHERE account = ?');
  const storeCustomer = database.prepare('INSERT OR REPLACE INTO billing_customers VALUES (?, ?)');
  function registered(account: string): InvoiceParty {
    const { profile, email = '' } = accounts.find(account) ?? {};
    if (!profile) return {};
    const { street, houseNumber, postalCode: postal, city } = profile;
    const [name, address] = [fullName(profile), `${street} ${houseNumber}`.trim()];
    const country = countryCode(profile.country);
    return { name, address, postal, city, ...(country && { country }), email };
  }
  return {
    of(account, organization) {
      const registeredParty = registered(account);
      const storedCustomer = find.get(account)?.customer;
      const customer: InvoiceParty = storedCustomer ? JSON.parse(String(storedCustomer)) : registeredParty;
      if (!organization) return customer;
      const { name } = customer;
      const isOther = name !== registeredParty.name && name !== organization;
      return { ...customer, name: isOther ? `${name} (${organization})` : organization };
    },
    save: (account, customer) => void storeCustomer.run(account, JSON.stringify(customer)),
  };
}
