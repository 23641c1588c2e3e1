// With a ticket, the app opens the protected console as the member who is signed in there. It counts once, and only as long as
// that sign-in.
//   const ticket = operators.tickets.issue(token);        `admin-control-access`
//   const token = operators.tickets.take(ticket);         `review.php/access`; nothing once it is used, late or made up
import { randomBytes } from 'node:crypto';
import type { Ground } from '../../endpoint.ts';
import { createExpiringMap } from '../../expiring-map.ts';
import { hashOf } from '../../hash.ts';

const LIFETIME = 60_000;

export interface AccessTickets {
  /** Gives a ticket of 64 hexadecimal digits. */
  issue(token: string): string;
  take(ticket: string): string | undefined;
}

export function createAccessTickets({ clock, accounts }: Pick<Ground, 'clock' | 'accounts'>): AccessTickets {
  const tickets = createExpiringMap<string>(clock, LIFETIME);
  return {
    issue(token) {
      const ticket = randomBytes(32).toString('hex');
      tickets.set(hashOf(ticket), token);
      return ticket;
    },
    take(ticket) {
      const key = hashOf(ticket);
      const token = tickets.get(key);
      tickets.delete(key);
      return token !== undefined && accounts.memberOf(token) ? token : undefined;
    },
  };
}
