// Who has done what with a message: each of them counts once for each thing.
import type { DeliveryCounters } from '../../app/shared/console/messages-actions.ts';
import type { Receipt } from '../../app/shared/support/service-messages.ts';
import type { Ground } from '../endpoint.ts';
import { hashOf } from '../hash.ts';

/** Whom a message is for: an account, or a guest's page. Nobody learns from the hash who that is. */
export const scopeOf = (account: string | undefined, page: string): string =>
  hashOf(account === undefined ? `page ${page}` : `account ${account}`);

type Status = Receipt | 'offered';

export interface Receipts {
  count(message: string, scope: string, status: Status): void;
  has(message: string, scope: string, status: Status): boolean;
  of(message: string): DeliveryCounters;
}

export function openReceipts({ database, accounts }: Pick<Ground, 'database' | 'accounts'>): Receipts {
  const add = database.prepare('INSERT OR IGNORE INTO service_message_receipts VALUES (?, ?, ?)');
  const find = database.prepare(
    'SELECT 1 FROM service_message_receipts WHERE message = ? AND scope = ? AND status = ?',
  );
  const sum = database.prepare(
    'INSERT INTO service_message_sums VALUES (?1, ?2, ?3) ON CONFLICT DO UPDATE SET count = count + ?3',
  );
  const sums = database.prepare('SELECT status, count FROM service_message_sums WHERE message = ?');
  const forget = database.prepare('DELETE FROM service_message_receipts WHERE scope = ?');
  accounts.whenRemoved((id) => void forget.run(scopeOf(id, '')));

  const receipts: Receipts = {
    count(message, scope, status) {
      // Most messages that are offered were offered before: reading is cheaper than writing.
      if (receipts.has(message, scope, status)) return;
      add.run(message, scope, status);
      sum.run(message, status, 1);
      // A message that is closed without a press on what it offers counts as dismissed.
      const clicked = receipts.has(message, scope, 'action-clicked');
      if (status === 'acknowledged' && !clicked) sum.run(message, 'dismissed', 1);
      if (status === 'action-clicked' && receipts.has(message, scope, 'acknowledged'))
        sum.run(message, 'dismissed', -1);
    },
    has: (message, scope, status) => find.get(message, scope, status) !== undefined,
    of(message) {
      const counts = new Map(sums.all(message).map(({ status, count }) => [String(status), Number(count)]));
      const of = (status: string) => counts.get(status) ?? 0;
      return {
        offered: of('offered'),
        shown: of('shown'),
        acknowledged: of('acknowledged'),
        dismissed: of('dismissed'),
        actionClicked: of('action-clicked'),
        actionSucceeded: of('action-succeeded'),
        actionFailed: of('action-failed'),
      };
    },
  };
  return receipts;
}
