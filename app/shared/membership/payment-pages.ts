// Where people pay, and show who they are: no other address is ever opened for it.
import { UserError } from '../user-error.ts';

export const CHECKOUT_HOST = 'checkout.stripe.com';
export const IDENTITY_HOST = 'verify.stripe.com';
export const PAYPAL_TEST_HOST = 'www.sandbox.paypal.com';
const HOSTS: readonly string[] = [
  CHECKOUT_HOST,
  'billing.stripe.com',
  IDENTITY_HOST,
  'paypal.com',
  'www.paypal.com',
  'sandbox.paypal.com',
  PAYPAL_TEST_HOST,
];

/** The normal form of an address at one of these hosts; any other is refused. */
export function safeCheckout(address: unknown): string {
  const url = typeof address === 'string' ? URL.parse(address) : null;
  if (url?.protocol === 'https:' && !url.username && !url.password && !url.port && HOSTS.includes(url.hostname)) {
    return url.href;
  }
  throw new UserError('Der Zahlungsanbieter hat keine zulässige geschützte Zieladresse geliefert.');
}
