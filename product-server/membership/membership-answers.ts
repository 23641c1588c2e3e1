// What the account endpoint answers about memberships and their invoices.
import {
  exactOptional,
  literal,
  maxLength,
  minLength,
  object,
  picklist,
  pipe,
  regex,
  rfcEmail,
  string,
  transform,
} from 'valibot';
import {
  CUSTOMER_LENGTH,
  INSTITUTION_PRICE,
  type MEMBERSHIP_ACTIONS,
  type MembershipActions,
  type MembershipStatus,
  type PlanOf,
} from '../../app/shared/membership/memberships.ts';
import type { Text } from '../../app/shared/texts/sources.ts';
import type { Answers } from '../actions.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { rowsThatFit } from '../rows-that-fit.ts';

const COMPLETE: Text = 'Bitte alle Rechnungsdaten angeben, jede mit höchstens 200 Zeichen.';
const NOT_RELEASED: Text = 'Der Unternehmenstarif ist noch nicht freigegeben. Es wird kein Geld eingezogen.';
const PROVIDER = { id: 'stripe', name: 'Stripe', enabled: true, configured: true, ready: true };

const plan = { kind: exactOptional(picklist(['personal', 'organization'])), organizationId: exactOptional(string()) };
const given = pipe(
  string(COMPLETE),
  transform((text) => text.trim()),
  minLength(1, COMPLETE),
  maxLength(CUSTOMER_LENGTH, COMPLETE),
);
const customer = object({
  name: given,
  address: given,
  postal: given,
  city: given,
  country: pipe(
    given,
    transform((code) => code.toUpperCase()),
    regex(/^[A-Z]{2}$/, 'Bitte das Land als Code mit zwei Buchstaben angeben, zum Beispiel DE.' satisfies Text),
  ),
  email: pipe(given, rfcEmail('Bitte eine gültige E-Mail-Adresse eingeben.' satisfies Text)),
});

export function membershipAnswers({
  membership: { institutions, invoices, payments, subscriptions },
}: Ground): Answers<MembershipActions, typeof MEMBERSHIP_ACTIONS> {
  /** Refuses whoever doesn't own it. */
  function institutionOf({ kind, organizationId }: PlanOf, account: string) {
    if (kind === 'organization' || organizationId !== undefined) return institutions.owned(organizationId, account);
    return undefined;
  }
  const refuseInstitution = (of: PlanOf, account: string) => {
    if (institutionOf(of, account)) throw new Refused(NOT_RELEASED, 409);
  };

  function planOf(account: string, { name, seats }: { readonly name: string; readonly seats: number }) {
    const membership = {
      subscription: { status: 'none' },
      verified: false,
      ready: false,
      priceCents: INSTITUTION_PRICE,
      currency: 'EUR',
      seats: { includedSeats: seats },
      organizationName: name,
      blockers: [NOT_RELEASED],
    };
    return { membership, providers: [], invoices: [], customer: subscriptions.customerOf(account) };
  }
  function ownOf(account: string): MembershipStatus {
    const status = {
      membership: subscriptions.statusOf(account),
      providers: [PROVIDER],
      customer: subscriptions.customerOf(account),
    };
    return { ...status, invoices: rowsThatFit(invoices.of(account), status) };
  }

  return {
    'membership-status': {
      takes: object(plan),
      run(of, { member: { id } }) {
        const institution = institutionOf(of, id);
        return institution ? planOf(id, institution) : ownOf(id);
      },
    },
    'membership-identity-start': {
      takes: object({ provider: picklist(['stripe', 'manual']) }),
      run({ provider }, { member: { id } }) {
        subscriptions.askForCheck(id, provider === 'manual' ? 'requested' : 'pending');
        return provider === 'manual' ? {} : { url: payments.begin('identity', id) };
      },
    },
    'membership-checkout': {
      takes: object({
        ...plan,
        provider: literal('stripe', 'Dieser Zahlungsanbieter ist nicht freigeschaltet.' satisfies Text),
        returnPath: literal('/app/'),
        acceptTerms: literal(true),
        acceptRecurring: literal(true),
      }),
      run(wanted, { member: { id } }) {
        refuseInstitution(wanted, id);
        subscriptions.refuseRunning(id);
        return { url: payments.begin('payment', id) };
      },
    },
    'membership-cancel': {
      takes: object({ ...plan, subscriptionId: string() }),
      run({ subscriptionId, ...of }, { member: { id } }) {
        refuseInstitution(of, id);
        subscriptions.cancel(id, subscriptionId);
        return {};
      },
    },
    'membership-invoice': {
      takes: object({ id: string() }),
      run: ({ id }, { member }) => ({ invoice: invoices.find(member.id, id) }),
    },
    'billing-customer-save': {
      takes: object({ customer }),
      run({ customer }, { member }) {
        subscriptions.saveCustomer(member.id, customer);
        return {};
      },
    },
    'billing-invoices': {
      takes: object({}),
      run: (_, { member }) => ({ invoices: rowsThatFit(invoices.of(member.id), {}) }),
    },
  };
}
