// What the pages about money begin with.
import {
  BILLING_LISTED,
  type BillingDocument,
  type BillingOrder,
  type BillingOverview,
  type BillingSegment,
  type CancellationRequest,
  COMPANY_PRICES,
  COMPANY_SWITCHES,
  type IdentityCheck,
  type MembershipContract,
  PAYING_SWITCH,
  type PaymentAttentionItem,
  PILOT_SWITCH,
  type Provider,
  type RefundRequestEntry,
} from '../../../app/shared/console/billing-actions.ts';
import { money } from '../../../app/shared/formats.ts';
import type { Ground } from '../../endpoint.ts';
import { type BillingValues, billingOf } from '../../membership/billing-settings.ts';
import { seconds } from '../../seconds.ts';
import type { Rights } from '../access/policy.ts';
import {
  CANCELLATIONS,
  CONTRACTS,
  COUNTS,
  DISPUTES,
  DOCUMENTS,
  IDENTITIES,
  INSTITUTIONS,
  OBSERVED,
  OPEN_CANCELLATIONS,
  ORDERS,
  REFUNDS,
  RESTING_IN_PILOT,
  withoutNulls,
} from './billing-lists.ts';

/** How many documents are enough on pages where they only stand behind a figure. */
const SOME_DOCUMENTS = 50;
const TEST_NOTE = 'Testbetrieb: Es fließt kein Geld. Testbuchungen zählen in allen Werten mit.';
const FEE_NOTE =
  'Der Testanbieter erhebt keine Gebühren und zahlt nichts aus. Kundenumsatz ist kein Bankeingang oder Gewinn.';

/** What is still missing for real money. */
function missingIn(values: BillingValues, openProviders: readonly Provider[]): string[] {
  const { enabled, seller, taxApproved, legalApproved } = values;
  const { name, address, postal, city, country, email, taxId, vatId } = seller;
  const papers = [values.termsUrl, values.privacyUrl, values.cancellationUrl, values.withdrawalUrl];
  return [
    !enabled && `Der Zahlungsbetrieb ist ausgeschaltet: „${PAYING_SWITCH}“. Laufende Verträge gehen weiter.`,
    !(name && address && postal && city && country && email && (taxId || vatId)) &&
      'Die Angaben zum Rechnungssteller sind unvollständig.',
    !taxApproved && 'Die Steuerbehandlung ist noch nicht geprüft.',
    !(papers.every(Boolean) && legalApproved) && 'Vertragsinformationen fehlen oder sind noch nicht freigegeben.',
    openProviders.length === 0 && 'Kein Zahlungsanbieter ist aktiviert.',
    ...(values.tariffApproved ? missingForInstitutions(values, openProviders) : []),
  ].filter((text) => text !== false);
}

/** Tells what still keeps institutions from ordering, each thing by its name in the forms. */
function missingForInstitutions(values: BillingValues, openProviders: readonly Provider[]): string[] {
  const off = entriesOf(COMPANY_SWITCHES).filter(([name]) => !values[name]);
  const free = entriesOf(COMPANY_PRICES).filter(([name]) => values[name] === 0);
  return [
    ...off.map(([, label]) => `„${label}“ ist ausgeschaltet`),
    ...(values.pilotFree ? [`„${PILOT_SWITCH}“ ist noch eingeschaltet`] : []),
    ...free.map(([, label]) => `„${label}“ ist 0`),
    ...(openProviders.length > 0 && !openProviders.includes('stripe') ? ['Stripe ist nicht aktiviert'] : []),
  ].map((reason) => `Institutionen können noch nicht bestellen: ${reason}.`);
}

const entriesOf = <Key extends string>(names: Readonly<Record<Key, string>>) =>
  Object.entries(names) as [Key, string][];

export function createOverview(ground: Ground): (segment: BillingSegment, rights: Rights) => Promise<BillingOverview> {
  const { search, clock, settings, membership } = ground;
  const { providers, institutions } = membership;
  const billing = billingOf(settings);

  async function partsOf(segment: BillingSegment, now: number): Promise<Partial<BillingOverview>> {
    if (segment === 'providers') return {};
    const [contracts, orders] = await Promise.all([search(CONTRACTS, now, segment), search(ORDERS, now, segment)]);
    const contractsAndOrders = {
      subscriptions: withoutNulls<MembershipContract>(contracts),
      orders: withoutNulls<BillingOrder>(orders),
    };
    if (segment === 'private') return contractsAndOrders;
    if (segment === 'organizations') {
      const organizations = (await search(INSTITUTIONS, now)).map(({ id, name, paid, active }) => ({
        name: String(name),
        paidMonthlyCents: Number(paid),
        seatLimit: institutions.seatsOf(String(id)),
        representatives: Number(active),
      }));
      return { ...contractsAndOrders, organizations };
    }
    const [disputes, cancellations, [open], refunds, observed] = await Promise.all([
      search(DISPUTES),
      search(CANCELLATIONS),
      search(OPEN_CANCELLATIONS),
      search(REFUNDS),
      search(OBSERVED),
    ]);
    return {
      ...contractsAndOrders,
      attention: disputes.map(({ label, gross, currency, ...item }) => ({
        ...(item as unknown as PaymentAttentionItem),
        message: `${label} · ${money(Number(gross), String(currency))}: Diese Zahlung wurde bestritten. Bis das beendet ist, wird sie nicht erstattet.`,
      })),
      cancellations: withoutNulls<CancellationRequest>(
        cancellations.map(({ mail, attempts, mailed, ...request }) => request),
      ),
      moreCancellations: Number(open?.count) - cancellations.filter(({ status }) => status !== 'completed').length,
      mailOutbox: cancellations.map(({ id, mail, attempts, mailed }) => ({
        request: String(id),
        state: String(mail),
        attempts: Number(attempts),
        updated: Number(mailed),
      })),
      refundRequests: withoutNulls<RefundRequestEntry>(refunds),
      reconciliation: {
        note: FEE_NOTE,
        rows: observed.map(({ provider, remote, observed, type, gross, currency, created, incomplete }) => ({
          provider: String(provider),
          mode: 'test',
          remote: String(remote),
          observed: Number(observed),
          value: {
            type: String(type),
            amountCents: Number(gross),
            feeCents: 0,
            providerNetCents: Number(gross),
            currency: String(currency),
            status: 'succeeded',
            providerCreated: Number(created),
            pageIncomplete: incomplete === 1,
          },
        })),
      },
    };
  }

  return async (segment, { role, effective }) => {
    const now = clock.now();
    const all = segment === 'accounting';
    const [counts, identities, documents, [resting], parts] = await Promise.all([
      search(COUNTS, now),
      search(IDENTITIES, Number(segment === 'private')),
      search(DOCUMENTS, all ? BILLING_LISTED : SOME_DOCUMENTS, Number(all)),
      search(RESTING_IN_PILOT, now),
      partsOf(segment, now),
    ]);
    const { revision, values } = billing.now();
    const missing = missingIn(values, providers.open());
    const { revision: supportRevision, values: links } = providers.support.now();
    return {
      at: seconds(now),
      counts: { ...counts[0] },
      readiness: { ready: missing.length === 0, blockers: [TEST_NOTE, ...missing] },
      ready: true,
      identities: withoutNulls<IdentityCheck>(identities),
      invoices: withoutNulls<BillingDocument>(documents),
      settings: { ...values, revision },
      providers: providers.entries(),
      supportPayments: { revision: supportRevision, links },
      restingInPilot: Number(resting?.count),
      canConfigure: role === 'owner',
      canEdit: effective['admin-billing-identity'] === true,
      ...parts,
    };
  };
}
