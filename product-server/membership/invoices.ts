// Payments and what is given back: each is booked together with its document. Documents are numbered without gaps, never
// change, and stay when the account goes. Their payer sees them.
import type { Mode, Provider } from '../../app/shared/console/billing-actions.ts';
import type { InvoiceParty, InvoiceRecord } from '../../app/shared/membership/invoices.ts';
import type { InvoiceHead } from '../../app/shared/membership/memberships.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { inTransaction } from '../migrations.ts';
import { newId } from '../new-id.ts';
import { seconds } from '../seconds.ts';
import { billingOf } from './billing-settings.ts';
import { operatorIn } from './operator.ts';
import { type Restored, seriesOf } from './restored.ts';

export const PROVIDER_NAMES: Readonly<Record<Provider, string>> = { stripe: 'Stripe', paypal: 'PayPal' };
/** The only mode here: nobody can take real money. */
export const MODE: Mode = 'test';

/** Who pays: for an institution's plan, its id and name stand beside the account. */
export interface Payer {
  readonly account: string;
  readonly institution: string | null;
  readonly organization: string | null;
}

export interface Payment extends Payer {
  readonly contract: string;
  readonly provider: Provider;
  /** The provider's own name for the payment. */
  readonly remote: string;
  /** With taxes, in cents. */
  readonly gross: number;
  /** The time that is paid for, in milliseconds. */
  readonly from: number;
  readonly until: number;
  readonly customer: InvoiceParty;
}

export interface Booking {
  readonly contract: string | null;
  readonly gross: number;
  readonly periodEnd: number;
  readonly isRefunded: boolean;
}

export interface Invoices {
  /** Gives the booking's id. */
  charge(payment: Payment): string;
  booking(id: string): Booking | undefined;
  /** When something was last paid for this contract, in milliseconds. */
  lastCharge(contract: { readonly id: string; readonly account: string }): number;
  /** Gives back all of a payment, and only once. */
  refund(id: string, reason: string): void;
  /** Documents with the newest first: the member's own, or those of an institution. */
  of(account: string, institution?: string): InvoiceHead[];
  find(account: string, id: string): InvoiceRecord;
  /** For operators: finds anybody's document. */
  any(id: string): InvoiceRecord;
  /** Takes in the next bookings that the provider tells of. */
  observe(provider: Provider): { readonly fetched: number; readonly hasMore: boolean };
}

/** The most documents that an account gets to see. */
const MOST = 500;
const PROVIDER_PAGE = 100;
const SELLER: InvoiceParty = { name: 'Tivora' };

const missingInvoice = () => new Refused('Diesen Beleg gibt es nicht.', 404);

export function createInvoices(
  { database, clock, settings }: Pick<Ground, 'database' | 'clock' | 'settings'>,
  restored: () => Restored,
): Invoices {
  const billing = billingOf(settings);
  const findLastNumber = database.prepare('SELECT ifnull(max(number), 0) AS number FROM invoices');
  const insert = database.prepare('INSERT INTO invoices VALUES (?, ?, ?, ?)');
  const book = database.prepare(
    `INSERT INTO bookings (number, id, document, label, account, institution, organization, contract, provider, remote,
      created, period_end, net, tax, gross, currency, refunds, reason)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  );
  const findBooking = database.prepare(
    `SELECT bookings.*, invoice, EXISTS (SELECT 1 FROM bookings AS back WHERE back.refunds = bookings.number) AS isRefunded
      FROM bookings JOIN invoices ON invoices.number = bookings.number WHERE bookings.id = ?`,
  );
  const listDocuments = database.prepare(
    `SELECT document AS id, label, gross, currency, created FROM bookings
      WHERE account = ? AND ifnull(institution, '') = ? ORDER BY number DESC LIMIT ${MOST}`,
  );
  const findLastCharge = database.prepare(
    'SELECT max(created) AS at FROM bookings WHERE account = ? AND contract = ? AND refunds IS NULL',
  );
  const byId = database.prepare('SELECT account, invoice FROM invoices WHERE id = ?');
  const observe = database.prepare(
    `UPDATE bookings SET observed = ? WHERE number IN (SELECT number FROM bookings
      WHERE provider = ? AND observed IS NULL ORDER BY number LIMIT ${PROVIDER_PAGE})`,
  );
  const findUnobserved = database.prepare('SELECT 1 FROM bookings WHERE provider = ? AND observed IS NULL LIMIT 1');

  /** Writes the next document, and its booking. Gives the booking's id. */
  function write(
    { account, institution, organization }: Payer,
    invoice: Omit<InvoiceRecord, 'number'>,
    payment: {
      readonly contract: string | null;
      readonly provider: Provider;
      readonly remote: string;
      readonly refunds?: number;
      readonly reason?: string;
    },
  ): string {
    const number = Number(findLastNumber.get()?.number) + 1;
    const { invoicePrefix } = billing.now().values;
    const { at, documents } = restored();
    const label = [invoicePrefix, 'TEST', at && seriesOf(at), String(number - documents).padStart(6, '0')]
      .filter(Boolean)
      .join('-');
    const [id, document] = [newId(), newId()];
    const { created = 0, period_end = 0, net = 0, tax = 0, gross = 0, currency = 'EUR' } = invoice;
    const { contract, provider, remote, refunds = null, reason = null } = payment;
    const of = [account, institution, organization, contract, provider, remote] as const;
    const times = [created * 1000, period_end * 1000] as const;
    insert.run(number, document, account, JSON.stringify({ number: label, ...invoice }));
    book.run(number, id, document, label, ...of, ...times, net, tax, gross, currency, refunds, reason);
    return id;
  }

  const invoices: Invoices = {
    charge(payment) {
      const { provider, remote, gross, from, until, customer } = payment;
      const { vatBps } = billing.now().values;
      const net = Math.round(gross / (1 + vatBps / 10_000));
      const invoice: InvoiceRecord = {
        kind: 'invoice',
        created: seconds(clock.now()),
        period_start: seconds(from),
        period_end: seconds(until),
        provider: PROVIDER_NAMES[provider],
        mode: MODE,
        external: remote,
        net,
        tax: gross - net,
        gross,
        vat_bps: vatBps,
        currency: 'EUR',
        seller: operatorIn(settings) ?? SELLER,
        customer,
      };
      return inTransaction(database, () => write(payment, invoice, payment));
    },
    booking(id) {
      const row = findBooking.get(id);
      if (!row || Number(row.gross) < 0) return undefined;
      const { contract, gross, period_end: periodEnd, isRefunded } = row;
      return { contract, gross, periodEnd, isRefunded: isRefunded === 1 } as unknown as Booking;
    },
    lastCharge: ({ id, account }) => Number(findLastCharge.get(account, id)?.at ?? 0),
    refund(id, reason) {
      const row = findBooking.get(id);
      if (!row) throw missingInvoice();
      const { number: _, ...paid }: InvoiceRecord = JSON.parse(String(row.invoice));
      const { net = 0, tax = 0, gross = 0 } = paid;
      const credit = { ...paid, kind: 'credit', created: seconds(clock.now()) } as const;
      write(
        row as unknown as Payer,
        { ...credit, net: 0 - net, tax: 0 - tax, gross: 0 - gross },
        {
          contract: row.contract as string | null,
          provider: row.provider as Provider,
          remote: `re_test${newId()}`,
          refunds: Number(row.number),
          reason,
        },
      );
    },
    of: (account, institution = '') =>
      listDocuments.all(account, institution).map(({ id, label, gross, currency, created }) => ({
        id: String(id),
        number: String(label),
        grossCents: Number(gross),
        currency: String(currency),
        created: seconds(created),
      })),
    find(account, id) {
      const row = byId.get(id);
      if (row?.account !== account) throw missingInvoice();
      return JSON.parse(String(row.invoice));
    },
    any(id) {
      const row = byId.get(id);
      if (!row) throw missingInvoice();
      return JSON.parse(String(row.invoice));
    },
    observe(provider) {
      const { changes } = observe.run(clock.now(), provider);
      return { fetched: Number(changes), hasMore: findUnobserved.get(provider) !== undefined };
    },
  };
  return invoices;
}
