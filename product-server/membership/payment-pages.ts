// The payment provider for one machine, under its own hosts: it shows a page with one button, and no money moves.
// Only that button confirms anything, and only once. To come back from there, or to know the address, does nothing.
import { randomBytes } from 'node:crypto';
import { CHECKOUT_HOST, IDENTITY_HOST } from '../../app/shared/membership/payment-pages.ts';
import { type Ground, type OpenEndpoint, Refused, type Reply } from '../endpoint.ts';
import { shortLived } from '../short-lived.ts';
import type { Subscriptions } from './subscriptions.ts';

type Purpose = 'payment' | 'identity';

export interface Payments {
  /** The address that confirms it. */
  begin(purpose: Purpose, account: string): string;
  find(id: string): Session | undefined;
  confirm(session: Session): void;
}

interface Session {
  readonly purpose: Purpose;
  readonly account: string;
  confirmed: boolean;
}

const PATH = '/test/confirm';
const DAY = 86_400_000;
const HOSTS: Readonly<Record<Purpose, string>> = { payment: CHECKOUT_HOST, identity: IDENTITY_HOST };
export const PAYMENT_HOSTS: readonly string[] = Object.values(HOSTS);

export function createPayments(
  { clock, accounts }: Pick<Ground, 'clock' | 'accounts'>,
  subscriptions: Subscriptions,
): Payments {
  const sessions = shortLived<Session>(clock, DAY);
  return {
    begin(purpose, account) {
      const id = randomBytes(32).toString('hex');
      sessions.set(id, { purpose, account, confirmed: false });
      return `https://${HOSTS[purpose]}${PATH}?id=${id}`;
    },
    find(id) {
      const session = sessions.get(id);
      return session && accounts.find(session.account) ? session : undefined;
    },
    confirm(session) {
      if (session.confirmed) return;
      const { purpose, account } = session;
      if (purpose === 'identity') subscriptions.confirmIdentity(account);
      else subscriptions.confirmPayment(account, `test_${randomBytes(8).toString('hex')}`);
      session.confirmed = true;
    },
  };
}

const WORDS: Readonly<Record<Purpose, { readonly ask: string; readonly button: string; readonly done: string }>> = {
  payment: {
    ask: 'Verifizierte Mitgliedschaft bei Tivora: 1,38 € im Monat. Im Testbetrieb wird kein Geld eingezogen.',
    button: 'Zahlung bestätigen',
    done: 'Die Zahlung ist bestätigt.',
  },
  identity: {
    ask: 'Tivora möchte wissen, ob du bist, wer du sagst. Im Testbetrieb wird kein Ausweis verlangt.',
    button: 'Identität bestätigen',
    done: 'Deine Identität ist bestätigt.',
  },
};

const page = (text: string, form = '', status = 200): Reply => ({
  status,
  headers: {
    'Content-Type': 'text/html; charset=utf-8',
    'Referrer-Policy': 'no-referrer',
    'Content-Security-Policy':
      "default-src 'none'; style-src 'unsafe-inline'; form-action 'self'; frame-ancestors 'none'",
  },
  body: `<!doctype html><html lang="de"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>Stripe · Testbetrieb</title><style>body{font:16px/24px system-ui;max-width:440px;margin:72px auto;padding:0 24px}
button{font:inherit;padding:8px 16px}</style><h1>Testbetrieb</h1><p>${text}</p>${form}</html>`,
});

export const openPaymentPages: OpenEndpoint = ({ membership: { payments } }) => ({
  path: PATH,
  hosts: PAYMENT_HOSTS,
  limit: 1024,
  answer({ method, host, url }) {
    const session = payments.find(url.searchParams.get('id') ?? '');
    if (!session || HOSTS[session.purpose] !== host) return page('Diese Adresse gilt nicht.', '', 404);
    const { ask, button, done } = WORDS[session.purpose];
    try {
      if (method === 'POST') payments.confirm(session);
    } catch (error) {
      if (!(error instanceof Refused)) throw error;
      return page(`${error.message} Es wurde nichts abgebucht.`, '', error.status);
    }
    return session.confirmed
      ? page(`${done} Du kannst diese Seite schließen und zu Tivora zurückkehren.`)
      : page(ask, `<form method="post"><button>${button}</button></form>`);
  },
});
