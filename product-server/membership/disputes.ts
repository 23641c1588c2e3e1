// Payments that somebody contests at their bank. Until that is over, nothing of them is given back.
//   open ──(over at the provider)──▶ ended ──(an operator has seen it)──▶ resolved
import type { Provider } from '../../app/shared/console/billing-actions.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { newId } from '../new-id.ts';

export type DisputeState = 'open' | 'ended' | 'resolved';

export interface Disputes {
  stateOf(booking: string): DisputeState | undefined;
  /** Each payment can be contested once. */
  begin(booking: string, provider: Provider): void;
  end(booking: string): void;
  /** Gives the state before. Refuses while the provider still looks at the dispute. */
  resolve(reference: string): DisputeState;
}

const PREFIXES: Readonly<Record<Provider, string>> = { stripe: 'dp_', paypal: 'PP-D-' };

export function createDisputes({ database, clock }: Pick<Ground, 'database' | 'clock'>): Disputes {
  const byBooking = database.prepare('SELECT state FROM payment_disputes WHERE booking = ?');
  const byReference = database.prepare('SELECT state FROM payment_disputes WHERE reference = ?');
  const insert = database.prepare("INSERT OR IGNORE INTO payment_disputes VALUES (?, ?, ?, ?, 'open')");
  // Disputes at PayPal need no operator.
  const end = database.prepare(
    `UPDATE payment_disputes SET state = iif(provider = 'stripe', 'ended', 'resolved')
      WHERE booking = ? AND state = 'open'`,
  );
  const resolve = database.prepare("UPDATE payment_disputes SET state = 'resolved' WHERE reference = ?");
  return {
    stateOf: (booking) => byBooking.get(booking)?.state as DisputeState | undefined,
    begin: (booking, provider) => void insert.run(PREFIXES[provider] + newId(), booking, provider, clock.now()),
    end: (booking) => void end.run(booking),
    resolve(reference) {
      const state = byReference.get(reference)?.state as DisputeState | undefined;
      if (!state) throw Refused.of('Diesen Zahlungskonflikt gibt es nicht.', 404);
      if (state === 'open') throw Refused.of('Der Konflikt ist beim Anbieter noch offen.', 409);
      resolve.run(reference);
      return state;
    },
  };
}
