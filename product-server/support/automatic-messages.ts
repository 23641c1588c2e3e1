// Messages that nobody wrote for the moment: a page reports an error, and gets what the rules have for it. No other
// page gets it, not even one of the same account.
import type { Surface } from '../../app/shared/support/help.ts';
import type { ErrorCode, OperatorEvent, OperatorTemplate } from '../../app/shared/support/service-messages.ts';
import type { Ground } from '../endpoint.ts';
import { newId } from '../new-id.ts';
import type { MessageSettings } from './message-schema.ts';
import { scopeOf } from './receipts.ts';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;
/** How long operators see what came of the messages. */
const KEPT = 30 * DAY;

/** Times are milliseconds. */
export interface AutomaticMessage extends OperatorTemplate {
  readonly id: string;
  readonly code: ErrorCode;
  readonly published: number;
  readonly expires: number;
  readonly resolved: boolean;
}

/** The page that asks, and whose page it is. */
export interface Asker {
  readonly scope: string;
  readonly client: string;
  readonly platform: Surface;
}

export interface AutomaticMessages {
  /** Each event counts once, however often it is reported. */
  report(event: OperatorEvent, asker: Asker, settings: MessageSettings): void;
  resolve(code: ErrorCode, asker: Asker): void;
  /** The messages for this page that still count. */
  of(asker: Asker): readonly AutomaticMessage[];
  latest(count: number): readonly AutomaticMessage[];
  /** The errors of the last day. */
  errors(): { readonly code: ErrorCode; readonly count: number; readonly lastAt: number }[];
  /** Forgets old messages with all that came of them. */
  forgetOld(): void;
}

const COLUMNS = 'id, code, content, published, expires, resolved';
const messageIn = ({ content, resolved, ...row }: Readonly<Record<string, unknown>>) =>
  ({ ...row, ...JSON.parse(String(content)), resolved: resolved === 1 }) as AutomaticMessage;

export function openAutomaticMessages({
  database,
  clock,
  accounts,
}: Pick<Ground, 'database' | 'clock' | 'accounts'>): AutomaticMessages {
  const remember = database.prepare('INSERT OR IGNORE INTO service_errors VALUES (?, ?, ?, ?)');
  const forgetErrors = database.prepare('DELETE FROM service_errors WHERE at < ?');
  const errors = database.prepare(
    'SELECT code, count(*) AS count, max(at) AS lastAt FROM service_errors WHERE at > ? GROUP BY code ORDER BY count DESC',
  );
  const insert = database.prepare(
    `INSERT INTO service_notices (id, scope, client, code, content, published, expires) VALUES (?, ?, ?, ?, ?, ?, ?)`,
  );
  const findOwn = database.prepare(
    `SELECT ${COLUMNS} FROM service_notices WHERE scope = ? AND client = ? AND published > ? AND published <= ?`,
  );
  const resolve = database.prepare(
    'UPDATE service_notices SET resolved = 1 WHERE scope = ? AND client = ? AND code = ? AND NOT resolved',
  );
  const latest = database.prepare(`SELECT ${COLUMNS} FROM service_notices ORDER BY number DESC LIMIT ?`);
  const forget = ['service_notices', 'service_errors'].map((table) =>
    database.prepare(`DELETE FROM ${table} WHERE scope = ?`),
  );
  accounts.whenRemoved((id) => {
    for (const each of forget) each.run(scopeOf(id, ''));
    return undefined;
  });
  const oldMessages = 'SELECT id FROM service_notices WHERE published < ?';
  const forgetOld = [
    ...['service_message_receipts', 'service_message_sums'].map(
      (table) => `${table} WHERE message IN (${oldMessages})`,
    ),
    'service_notices WHERE published < ?',
  ].map((rows) => database.prepare(`DELETE FROM ${rows}`));

  function messagesSince({ scope, client }: Asker, time: number): AutomaticMessage[] {
    const now = clock.now();
    return findOwn.all(scope, client, now - time, now).map(messageIn);
  }
  return {
    report({ id, code, resolved }, asker, { rules, templates, maxAutomaticPerHour }) {
      const now = clock.now();
      const { scope, client, platform } = asker;
      if (remember.run(scope, id, code, now).changes === 0 || resolved) return;
      forgetErrors.run(now - DAY);
      const rule = rules[code];
      const template = templates[rule?.template ?? ''];
      if (!rule?.enabled || !template || !rule.platforms.includes(platform)) return;
      if (messagesSince(asker, rule.cooldownSeconds * 1000).some((message) => message.code === code)) return;
      if (messagesSince(asker, HOUR).length >= maxAutomaticPerHour) return;
      const { texts, severity, action } = template;
      const content = JSON.stringify({ texts, severity, action });
      insert.run(newId(), scope, client, code, content, now, now + rule.ttlSeconds * 1000);
    },
    forgetOld() {
      forgetErrors.run(clock.now() - DAY);
      for (const each of forgetOld) each.run(clock.now() - KEPT);
    },
    resolve: (code, { scope, client }) => void resolve.run(scope, client, code),
    of: (asker) => messagesSince(asker, DAY).filter(({ resolved, expires }) => !resolved && expires > clock.now()),
    latest: (count) => latest.all(count).map(messageIn),
    errors: () =>
      errors
        .all(clock.now() - DAY)
        .map(({ code, count, lastAt }) => ({ code: code as ErrorCode, count: Number(count), lastAt: Number(lastAt) })),
  };
}
