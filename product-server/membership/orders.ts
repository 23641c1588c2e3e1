// Orders: what somebody wants to pay for. They wait for a day. Only the payment page confirms one, by the secret in its
// address.
import { randomBytes } from 'node:crypto';
import type { Provider } from '../../app/shared/console/billing-actions.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { hashOf } from '../hash.ts';
import { inTransaction } from '../migrations.ts';
import { newId } from '../new-id.ts';
import type { Access } from './access.ts';
import { type Contracts, type Order, refuseRunning } from './contracts.ts';

export interface PlacedOrder extends Order {
  readonly id: string;
  /** The provider's name for it: it says nothing about the secret. */
  readonly remote: string;
  readonly state: 'pending' | 'paid' | 'expired';
  /** There is one once the order is paid. */
  readonly booking: string | null;
}

export interface Orders {
  /** Gives the secret for the payment page's address. */
  place(order: Order): string;
  bySecret(secret: string): PlacedOrder | undefined;
  /** Pays an order, and only once, however often it is asked to. */
  pay(order: PlacedOrder): void;
  find(id: string): PlacedOrder | undefined;
  /** From now on, nobody can pay the order any more. */
  expire(order: PlacedOrder): void;
  /** Ends all orders: somebody may have paid one at a server that was lost, and can't do so again. */
  expireAll(): void;
  /** Ends those orders of the account for what it couldn't use. */
  lookAgain(account: string): void;
}

const DAY = 86_400_000;
/** The most unpaid orders of one account: a program could begin thousands, and they would be all that operators see. */
const MOST_UNPAID = 5;
const PREFIXES: Readonly<Record<Provider, string>> = { stripe: 'cs_test_', paypal: 'I-TEST' };

/** For queries: how a row of `orders` stands. */
export const orderStateAt = (now: string): string =>
  `iif(orders.state = 'pending' AND orders.created <= ${now} - ${DAY}, 'expired', orders.state)`;

const COLUMNS = `id, account, institution, organization, provider, cents, remote, booking, ${orderStateAt('?')} AS state`;

export function createOrders(
  { database, clock, accounts }: Pick<Ground, 'database' | 'clock' | 'accounts'>,
  contracts: Contracts,
  access: Access,
): Orders {
  const insert = database.prepare(
    `INSERT INTO orders (id, secret, remote, account, institution, organization, provider, cents, currency, created, state)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, 'EUR', ?, 'pending')`,
  );
  const bySecret = database.prepare(`SELECT ${COLUMNS} FROM orders WHERE secret = ?`);
  const byId = database.prepare(`SELECT ${COLUMNS} FROM orders WHERE id = ?`);
  const listPending = database.prepare(`SELECT ${COLUMNS} FROM orders WHERE account = ? AND orders.state = 'pending'`);
  const markPaid = database.prepare("UPDATE orders SET state = 'paid', booking = ? WHERE id = ?");
  const expire = database.prepare("UPDATE orders SET state = 'expired' WHERE id = ? AND state = 'pending'");
  const expireAll = database.prepare("UPDATE orders SET state = 'expired' WHERE created > ? AND state = 'pending'");
  const forget = database.prepare("DELETE FROM orders WHERE account = ? AND state <> 'paid'");
  const forgetOld = database.prepare(`DELETE FROM orders WHERE account = ?1 AND state <> 'paid' AND id NOT IN (
    SELECT id FROM orders WHERE account = ?1 AND state <> 'paid' ORDER BY id = ?2 DESC, created DESC LIMIT ${MOST_UNPAID})`);
  accounts.whenRemoved((id) => void forget.run(id));

  /** Whether the payer couldn't use what they order: nobody pays for that. */
  function isShut(order: Order): boolean {
    const opens = access.opensAt(order);
    return opens === null || opens > clock.now();
  }
  function orderIn(row: unknown): PlacedOrder | undefined {
    const order = row as PlacedOrder | undefined;
    return order?.state === 'pending' && isShut(order) ? { ...order, state: 'expired' } : order;
  }

  const orders: Orders = {
    place({ account, institution, organization, provider, cents }) {
      const secret = randomBytes(32).toString('hex');
      const remote = PREFIXES[provider] + newId();
      const of = [account, institution, organization, provider, cents] as const;
      const id = newId();
      inTransaction(database, () => {
        insert.run(id, hashOf(secret), remote, ...of, clock.now());
        forgetOld.run(account, id);
      });
      return secret;
    },
    bySecret: (secret) => orderIn(bySecret.get(clock.now(), hashOf(secret))),
    pay: (order) =>
      inTransaction(database, () => {
        const { state } = orders.find(order.id) ?? {};
        if (state === 'paid') return;
        if (state !== 'pending') throw Refused.of('Diese Bestellung gilt nicht mehr.', 409);
        refuseRunning(contracts, order);
        markPaid.run(contracts.begin(order, `pi_test${newId()}`), order.id);
      }),
    find: (id) => orderIn(byId.get(clock.now(), id)),
    expire: ({ id }) => void expire.run(id),
    expireAll: () => void expireAll.run(clock.now() - DAY),
    lookAgain(account) {
      for (const order of listPending.all(clock.now(), account) as unknown as PlacedOrder[]) {
        if (isShut(order)) orders.expire(order);
      }
    },
  };
  return orders;
}
