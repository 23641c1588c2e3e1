// Invoices are numbered without gaps and never change. They are seen by whoever paid, and stay when the account goes.
import type { InvoiceRecord } from '../../app/shared/membership/invoices.ts';
import type { InvoiceHead } from '../../app/shared/membership/memberships.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { newId } from '../new-id.ts';
import { growMembership } from './tables.ts';

export interface Invoices {
  add(account: string, invoice: Omit<InvoiceRecord, 'number'>): void;
  /** The newest first. */
  of(account: string): InvoiceHead[];
  find(account: string, id: string): InvoiceRecord;
}

/** No account has more to look at. */
const MOST = 500;

export function createInvoices({ database }: Pick<Ground, 'database'>): Invoices {
  growMembership(database);
  const last = database.prepare('SELECT ifnull(max(number), 0) AS number FROM invoices');
  const insert = database.prepare('INSERT INTO invoices VALUES (?, ?, ?, ?)');
  const all = database.prepare(`SELECT id, invoice FROM invoices WHERE account = ? ORDER BY number DESC LIMIT ${MOST}`);
  const byId = database.prepare('SELECT invoice FROM invoices WHERE id = ? AND account = ?');
  return {
    add(account, invoice) {
      const number = Number(last.get()?.number) + 1;
      const named: InvoiceRecord = { number: `TVR-TEST-${String(number).padStart(6, '0')}`, ...invoice };
      insert.run(number, newId(), account, JSON.stringify(named));
    },
    of: (account) =>
      all.all(account).map((row) => {
        const {
          number = '',
          gross = 0,
          currency = 'EUR',
          created = 0,
        }: InvoiceRecord = JSON.parse(String(row.invoice));
        return { id: String(row.id), number, grossCents: gross, currency, created };
      }),
    find(account, id) {
      const row = byId.get(id, account);
      if (!row) throw new Refused('Diesen Beleg gibt es nicht.', 404);
      return JSON.parse(String(row.invoice));
    },
  };
}
