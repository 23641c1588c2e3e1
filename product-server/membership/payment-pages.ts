// The payment providers for one machine, under their own hosts: they show a page with one button, and no money moves.
// Only that button confirms anything, and only once. Whoever only comes back from there, or knows the address, confirms
// nothing.
import { randomBytes } from 'node:crypto';
import type { Provider } from '../../app/shared/console/billing-actions.ts';
import { escaped } from '../../app/shared/escaped.ts';
import { money } from '../../app/shared/formats.ts';
import { CHECKOUT_HOST, IDENTITY_HOST, PAYPAL_TEST_HOST } from '../../app/shared/membership/payment-pages.ts';
import { textOf } from '../actions.ts';
import { type Ground, type OpenEndpoint, Refused, type Reply } from '../endpoint.ts';
import { createExpiringMap } from '../expiring-map.ts';
import type { Order } from './contracts.ts';
import type { Disputes } from './disputes.ts';
import { type Invoices, PROVIDER_NAMES } from './invoices.ts';
import type { Orders, PlacedOrder } from './orders.ts';
import { keepRenewing } from './renewals.ts';
import type { Subscriptions } from './subscriptions.ts';

/** What a page says, and what its buttons do. */
interface PaymentPageContent {
  readonly provider: Provider;
  readonly text: string;
  readonly buttons: Readonly<Record<string, { readonly label: string; press(): void }>>;
  readonly status?: number;
}

export interface Payments {
  /** Begins an order or a check of the identity. Each gives the address of the page that confirms it. */
  order(order: Order): string;
  identify(account: string): string;
  at(host: string, secret: string): PaymentPageContent | undefined;
}

const PATH = '/test/confirm';
const DAY = 86_400_000;
const CHECKOUTS: Readonly<Record<Provider, string>> = { stripe: CHECKOUT_HOST, paypal: PAYPAL_TEST_HOST };
export const PAYMENT_HOSTS: readonly string[] = [...Object.values(CHECKOUTS), IDENTITY_HOST];
const GO_BACK = 'Du kannst diese Seite schließen und zu Tivora zurückkehren.';

export function createPayments(
  { clock, accounts }: Pick<Ground, 'clock' | 'accounts'>,
  parts: {
    readonly orders: Orders;
    readonly invoices: Invoices;
    readonly disputes: Disputes;
    readonly subscriptions: Subscriptions;
  },
): Payments {
  const { orders, invoices, disputes, subscriptions } = parts;
  const checks = createExpiringMap<{ readonly account: string; confirmed: boolean }>(clock, DAY);
  const addressOf = (host: string, secret: string) => `https://${host}${PATH}?id=${secret}`;

  function identityPage(secret: string): PaymentPageContent | undefined {
    const check = checks.get(secret);
    const owner = check && accounts.find(check.account);
    if (!check || !owner) return undefined;
    if (check.confirmed) return { provider: 'stripe', text: `Deine Identität ist bestätigt. ${GO_BACK}`, buttons: {} };
    const press = () => {
      // Operators may have decided meanwhile.
      if (['rejected', 'revoked'].includes(subscriptions.identityOf(check.account))) {
        throw Refused.of('Diese Prüfung ist abgeschlossen. Bitte beginne sie in Tivora noch einmal.', 409);
      }
      subscriptions.confirmIdentity(check.account);
      check.confirmed = true;
    };
    return {
      provider: 'stripe',
      // Somebody else may have signed in since.
      text: `Prüfung der Identität für ${owner.username} bei Tivora. Im Testbetrieb wird kein Ausweis verlangt.`,
      buttons: { confirm: { label: 'Identität bestätigen', press } },
    };
  }

  function paidPage({ provider, booking }: PlacedOrder): PaymentPageContent {
    const id = booking ?? '';
    const dispute = disputes.stateOf(id);
    const text = `Die Zahlung ist bestätigt. ${GO_BACK}`;
    if (dispute === 'open') {
      const end = { label: 'Konflikt beenden', press: () => disputes.end(id) };
      return { provider, text: 'Du hast diese Zahlung bestritten.', buttons: { end } };
    }
    if (dispute || invoices.booking(id)?.isRefunded) return { provider, text, buttons: {} };
    const begin = { label: 'Zahlung bestreiten', press: () => disputes.begin(id, provider) };
    return { provider, text, buttons: { dispute: begin } };
  }

  function orderPage(order: PlacedOrder): PaymentPageContent | undefined {
    const { provider, account, organization, cents, state } = order;
    if (state === 'paid') return paidPage(order);
    if (state === 'expired') {
      return {
        provider,
        text: 'Diese Bestellung gilt nicht mehr. Es wurde nichts abgebucht.',
        buttons: {},
        status: 410,
      };
    }
    const what = organization ? 'Unternehmenstarif' : 'Verifizierte Mitgliedschaft';
    // Somebody else may have signed in to the app since.
    const text = `${what} für ${organization ?? accounts.find(account)?.username} bei Tivora: ${money(cents)} im Monat. Im Testbetrieb wird kein Geld eingezogen.`;
    return { provider, text, buttons: { confirm: { label: 'Zahlung bestätigen', press: () => orders.pay(order) } } };
  }

  return {
    order: (order) => addressOf(CHECKOUTS[order.provider], orders.place(order)),
    identify(account) {
      const secret = randomBytes(32).toString('hex');
      checks.set(secret, { account, confirmed: false });
      return addressOf(IDENTITY_HOST, secret);
    },
    at(host, secret) {
      if (host === IDENTITY_HOST) return identityPage(secret);
      const order = orders.bySecret(secret);
      return order && CHECKOUTS[order.provider] === host ? orderPage(order) : undefined;
    },
  };
}

const page = (provider: Provider, text: string, form = '', status = 200): Reply => ({
  status,
  headers: {
    'Content-Type': 'text/html; charset=utf-8',
    'Referrer-Policy': 'no-referrer',
    'Content-Security-Policy':
      "default-src 'none'; style-src 'unsafe-inline'; form-action 'self'; frame-ancestors 'none'",
  },
  body: `<!doctype html><html lang="de"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>${PROVIDER_NAMES[provider]} · Testbetrieb</title><style>body{font:16px/24px system-ui;max-width:440px;margin:72px auto;padding:0 24px}
button{font:inherit;padding:8px 16px}</style><h1>Testbetrieb</h1><p>${escaped(text)}</p>${form}</html>`,
});

export const openPaymentPages: OpenEndpoint = ({ membership: { payments, contracts } }) => ({
  path: PATH,
  hosts: PAYMENT_HOSTS,
  limit: 1024,
  async answer({ method, host, url, body }) {
    const secret = url.searchParams.get('id') ?? '';
    const payment = payments.at(host, secret);
    if (!payment) return page('stripe', 'Diese Adresse gilt nicht.', '', 404);
    if (method === 'POST') {
      const pressed = new URLSearchParams(await textOf(body)).get('press') ?? 'confirm';
      try {
        // The button may have been pressed before: then there is no such button any more.
        if (Object.hasOwn(payment.buttons, pressed)) payment.buttons[pressed]?.press();
      } catch (error) {
        if (!(error instanceof Refused)) throw error;
        return page(payment.provider, `${error.message} Es wurde nichts abgebucht.`, '', error.status);
      }
    }
    const { provider, text, buttons, status } = payments.at(host, secret) ?? payment;
    const pressable = Object.entries(buttons).map(
      ([name, { label }]) => `<button name="press" value="${name}">${label}</button>`,
    );
    return page(provider, text, pressable.length > 0 ? `<form method="post">${pressable.join('')}</form>` : '', status);
  },
  close: keepRenewing(contracts),
});
