// All that the server knows of memberships, institutions and what they cost.
import type { Ground } from '../endpoint.ts';
import { createInstitutions, type Institutions } from './institutions.ts';
import { createInvoices, type Invoices } from './invoices.ts';
import { createMarks, type Marks } from './marks.ts';
import { createPayments, type Payments } from './payment-pages.ts';
import { createSubscriptions, type Subscriptions } from './subscriptions.ts';

export interface MembershipStore {
  readonly marks: Marks;
  readonly institutions: Institutions;
  readonly invoices: Invoices;
  readonly subscriptions: Subscriptions;
  readonly payments: Payments;
}

export function openMembershipStore(
  ground: Pick<Ground, 'database' | 'clock' | 'accounts' | 'blocks'>,
): MembershipStore {
  const invoices = createInvoices(ground);
  const subscriptions = createSubscriptions(ground, invoices);
  return {
    marks: createMarks(ground),
    institutions: createInstitutions(ground),
    invoices,
    subscriptions,
    payments: createPayments(ground, subscriptions),
  };
}
