// All that the server knows of memberships, institutions and what they cost.
import type { Ground } from '../endpoint.ts';
import { billingOf } from './billing-settings.ts';
import { type Cancellations, createCancellations } from './cancellations.ts';
import { type Contracts, createContracts } from './contracts.ts';
import { createDisputes, type Disputes } from './disputes.ts';
import { createInstitutions, type Institutions } from './institutions.ts';
import { createInvoices, type Invoices } from './invoices.ts';
import { createMarks, type Marks } from './marks.ts';
import { createOrders, type Orders } from './orders.ts';
import { createPayments, type Payments } from './payment-pages.ts';
import { createProviders, type Providers } from './providers.ts';
import { type Customers, createCustomers, createSubscriptions, type Subscriptions } from './subscriptions.ts';

export interface MembershipStore {
  readonly marks: Marks;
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
}

export function openMembershipStore(
  ground: Pick<Ground, 'database' | 'clock' | 'accounts' | 'blocks' | 'settings' | 'folder' | 'mail'>,
): MembershipStore {
  const billing = billingOf(ground.settings);
  const invoices = createInvoices(ground);
  const customers = createCustomers(ground);
  const contracts = createContracts(ground, invoices, ({ account, organization }) =>
    customers.of(account, organization),
  );
  const orders = createOrders(ground, contracts);
  const disputes = createDisputes(ground);
  const subscriptions = createSubscriptions(ground, contracts);
  return {
    marks: createMarks(ground),
    institutions: createInstitutions(ground, {
      now: () => billing.now().values,
      paidMonthly: contracts.paidFor,
    }),
    invoices,
    customers,
    contracts,
    orders,
    disputes,
    subscriptions,
    providers: createProviders(ground),
    payments: createPayments(ground, { orders, invoices, disputes, subscriptions }),
    cancellations: createCancellations(ground, contracts),
  };
}
