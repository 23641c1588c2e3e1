// All that the server knows of memberships, institutions and what they cost.
import type { Ground } from '../endpoint.ts';
import { unlessFull } from '../storage.ts';
import { createAccess } from './access.ts';
import { type Badges, createBadges } from './badges.ts';
import { billingOf } from './billing-settings.ts';
import { type Cancellations, createCancellations } from './cancellations.ts';
import { type Contracts, createContracts } from './contracts.ts';
import { createDisputes, type Disputes } from './disputes.ts';
import { createInstitutions, type Institutions } from './institutions.ts';
import { createInvoices, type Invoices, type Payer } from './invoices.ts';
import { createOrders, type Orders } from './orders.ts';
import { createPayments, type Payments } from './payment-pages.ts';
import { createProviders, type Providers } from './providers.ts';
import { openRestored } from './restored.ts';
import { type Customers, createCustomers, createSubscriptions, type Subscriptions } from './subscriptions.ts';

export interface MembershipStore {
  readonly badges: Badges;
  readonly institutions: Institutions;
  readonly invoices: Invoices;
  readonly customers: Customers;
  readonly contracts: Contracts;
  readonly orders: Orders;
  readonly disputes: Disputes;
  readonly subscriptions: Subscriptions;
  readonly providers: Providers;
  readonly payments: Payments;
  readonly cancellations: Cancellations;
  /** Somebody was shut out or let in: what they pay for follows. */
  accessChanged(account: string): void;
}

export function openMembershipStore(
  ground: Pick<Ground, 'database' | 'clock' | 'accounts' | 'blockedPeople' | 'settings' | 'folder' | 'mail'>,
): MembershipStore {
  const billing = billingOf(ground.settings);
  const restored = openRestored(ground, () => {
    contracts.renewUncharged();
    orders.expireAll();
  });
  const access = createAccess(ground, () => billing.now().values);
  const invoices = createInvoices(ground, restored);
  const customers = createCustomers(ground);
  const customerOf = ({ account, organization }: Payer) => customers.of(account, organization);
  const contracts = createContracts(ground, invoices, customerOf, access, restored);
  const orders = createOrders(ground, contracts, access);
  function accessChanged(account: string): void {
    contracts.lookAgain(account);
    orders.lookAgain(account);
  }
  const disputes = createDisputes(ground);
  const subscriptions = createSubscriptions(ground, contracts);
  // A full disk keeps no server from starting: then this is done before the first charge.
  unlessFull(restored);
  return {
    badges: createBadges(ground),
    institutions: createInstitutions(ground, {
      now: () => billing.now().values,
      paidMonthly: contracts.paidFor,
      accessChanged,
    }),
    invoices,
    customers,
    contracts,
    orders,
    disputes,
    subscriptions,
    providers: createProviders(ground),
    payments: createPayments(ground, { orders, invoices, disputes, subscriptions }),
    cancellations: createCancellations(ground, contracts, restored),
    accessChanged,
  };
}
