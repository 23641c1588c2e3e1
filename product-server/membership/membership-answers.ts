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
  string,
  transform,
  trim,
} from 'valibot';
import type { Provider } from '../../app/shared/console/billing-actions.ts';
import { SUSPENDED } from '../../app/shared/membership/institutions.ts';
import {
  CUSTOMER_LENGTH,
  type MEMBERSHIP_ACTIONS,
  MEMBERSHIP_PRICE,
  type MembershipActions,
  type MembershipStatus,
  type PlanOf,
} from '../../app/shared/membership/memberships.ts';
import type { Text } from '../../app/shared/texts/sources.ts';
import type { Answers } from '../actions.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { rowsThatFit } from '../rows-that-fit.ts';
import { mailAddress } from '../schemas.ts';
import { billingOf, institutionPrice, sellsToInstitutions } from './billing-settings.ts';
import { refuseRunning, renewsItself } from './contracts.ts';
import { type Payer, PROVIDER_NAMES } from './invoices.ts';
import { subscriptionOf } from './subscriptions.ts';

const COMPLETE: Text = 'Bitte alle Rechnungsdaten angeben, jede mit höchstens 200 Zeichen.';
const NOT_RELEASED: Text = 'Der Unternehmenstarif ist noch nicht freigegeben. Es wird kein Geld eingezogen.';
const NOT_OFFERED: Text = 'Gerade bieten wir keine neuen Mitgliedschaften an. Laufende gehen weiter.';

const READY = { enabled: true, configured: true, ready: true };

const plan = { kind: exactOptional(picklist(['personal', 'organization'])), organizationId: exactOptional(string()) };
const requiredText = pipe(string(COMPLETE), trim(), minLength(1, COMPLETE), maxLength(CUSTOMER_LENGTH, COMPLETE));
const customer = object({
  name: requiredText,
  address: requiredText,
  postal: requiredText,
  city: requiredText,
  country: pipe(
    requiredText,
    transform((code) => code.toUpperCase()),
    regex(/^[A-Z]{2}$/, 'Bitte das Land als Code mit zwei Buchstaben angeben, zum Beispiel DE.' satisfies Text),
  ),
  email: pipe(requiredText, mailAddress),
});

/** What can be ordered: the member's own plan, or that of an institution. */
interface Offer extends Payer {
  readonly cents: number;
  /** Why nobody can order it now. */
  readonly closed: Text | undefined;
  readonly providers: readonly Provider[];
  readonly seats?: number;
}

export function membershipAnswers({
  settings,
  membership: { institutions, invoices, customers, contracts, payments, subscriptions, providers },
}: Ground): Answers<MembershipActions, typeof MEMBERSHIP_ACTIONS> {
  const billing = billingOf(settings);

  /** Gives what this account can order. For an institution's plan, it refuses everybody but the institution's owner. */
  function offerOf({ kind, organizationId }: PlanOf, account: string): Offer {
    const { values } = billing.now();
    const openProviders = providers.open();
    if (kind !== 'organization' && organizationId === undefined) {
      const closed = values.enabled && values.privateEnabled ? undefined : NOT_OFFERED;
      return {
        account,
        institution: null,
        organization: null,
        cents: MEMBERSHIP_PRICE,
        closed,
        providers: openProviders,
      };
    }
    const { id, name, employees, status, seats } = institutions.owned(organizationId, account);
    const cents = institutionPrice(values, employees);
    const isOffered = sellsToInstitutions(values) && cents > 0;
    return {
      account,
      institution: id,
      organization: name,
      cents,
      // Nobody pays for what they can't use.
      closed: status === 'suspended' ? SUSPENDED : isOffered ? undefined : NOT_RELEASED,
      providers: openProviders.filter((provider) => provider === 'stripe'),
      seats,
    };
  }

  function refuseCountry(account: string): void {
    const { allowedCountries } = billing.now().values;
    const { country = '' } = customers.of(account);
    if (allowedCountries.length === 0 || allowedCountries.includes(country)) return;
    const message = country
      ? 'In deinem Land bieten wir die Mitgliedschaft noch nicht an. Prüfe das Land in deinen Rechnungsdaten.'
      : 'Wir bieten die Mitgliedschaft noch nicht in jedem Land an. Bitte trage dein Land in deinen Rechnungsdaten ein.';
    throw new Refused(message, 409);
  }

  function statusOf({ organization, institution, account, cents, closed, seats }: Offer) {
    const own = subscriptions.statusOf(account);
    if (!institution)
      return { ...own, ready: own.ready === true && !closed, ...(closed && own.ready && { blockers: [closed] }) };
    const contract = contracts.of(account, institution);
    const isHere = contracts.runs(contract) || renewsItself(contract);
    return {
      subscription: subscriptionOf(contracts, contract),
      verified: false,
      ready: !isHere && !closed,
      priceCents: isHere ? contract.monthly : cents,
      currency: 'EUR',
      seats: { includedSeats: seats ?? 1 },
      organizationName: organization ?? '',
      ...(closed && !isHere && { blockers: [closed] }),
    };
  }

  return {
    'membership-status': {
      takes: object(plan),
      run(of, { member: { id } }): MembershipStatus {
        const offer = offerOf(of, id);
        const { termsUrl } = billing.now().values;
        const status = {
          membership: statusOf(offer),
          providers: offer.closed
            ? []
            : offer.providers.map((provider) => ({ id: provider, name: PROVIDER_NAMES[provider], ...READY })),
          customer: customers.of(id),
          ...(termsUrl && { termsUrl }),
        };
        return { ...status, invoices: rowsThatFit(invoices.of(id, offer.institution ?? undefined), status) };
      },
    },
    'membership-identity-start': {
      takes: object({ provider: picklist(['stripe', 'manual']) }),
      run({ provider }, { member: { id } }) {
        subscriptions.askForCheck(id, provider === 'manual' ? 'requested' : 'pending');
        return provider === 'manual' ? {} : { url: payments.identify(id) };
      },
    },
    'membership-checkout': {
      takes: object({
        ...plan,
        provider: string(),
        returnPath: literal('/app/'),
        acceptTerms: literal(true),
        acceptRecurring: literal(true),
      }),
      run({ provider: wanted, ...of }, { member: { id } }) {
        const offer = offerOf(of, id);
        refuseRunning(contracts, offer);
        if (offer.closed) throw new Refused(offer.closed, 409);
        const provider = offer.providers.find((each) => each === wanted);
        if (!provider) throw new Refused('Dieser Zahlungsanbieter ist nicht freigeschaltet.', 409);
        refuseCountry(id);
        return { url: payments.order({ ...offer, provider }) };
      },
    },
    'membership-cancel': {
      takes: object({ ...plan, subscriptionId: string() }),
      run({ subscriptionId, ...of }, { member: { id } }) {
        const { institution } = offerOf(of, id);
        const contract = contracts.find(subscriptionId);
        if (contract?.account !== id || contract.institution !== institution) {
          throw new Refused('Dieses Abo gibt es nicht mehr.', 404);
        }
        contracts.end(subscriptionId);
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
        customers.save(member.id, customer);
        return {};
      },
    },
    'billing-invoices': {
      takes: object({}),
      run: (_, { member }) => ({ invoices: rowsThatFit(invoices.of(member.id), {}) }),
    },
  };
}
