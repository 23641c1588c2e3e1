// The file for the bookkeeper: every document of the days that were asked for, as any spreadsheet reads it. It is written a
// little at a time, and nobody waits meanwhile.
import type { BillingActions } from '../../../app/shared/console/billing-actions.ts';
import { type Ground, ReadyJson } from '../../endpoint.ts';
import { hourInBerlin, inBerlin } from '../../in-berlin.ts';

type ExportRequest = BillingActions['admin-billing-export']['in'];

const HEAD = [
  'Belegnummer',
  'Art',
  'Datum',
  'Bereich',
  'Konto',
  'Empfänger',
  'Netto',
  'Steuer',
  'Brutto',
  'Steuersatz in %',
  'Währung',
  'Anbieter',
  'Betrieb',
  'Zahlungsreferenz',
  'Leistung von',
  'Leistung bis',
  'Gutschrift zu',
];
const AT_ONCE = 500;
/** The part of the file's name that tells whose documents it has. */
const ONLY: Readonly<Record<ExportRequest['segment'], string>> = {
  all: '',
  private: '_nur-Private',
  organizations: '_nur-Unternehmen',
};
const ROWS = `SELECT bookings.number, label, bookings.gross, organization, currency, net, tax, created,
    (SELECT username FROM accounts WHERE id = bookings.account) AS username, bookings.account,
    invoice ->> '$.customer.name' AS customer, invoice ->> 'vat_bps' AS vat, invoice ->> 'provider' AS provider,
    invoice ->> 'external' AS external, invoice ->> 'period_start' AS began, invoice ->> 'period_end' AS ended,
    (SELECT label FROM bookings AS paid WHERE paid.number = bookings.refunds) AS refunded
  FROM bookings JOIN invoices ON invoices.number = bookings.number
  WHERE bookings.number > ? AND created >= ? AND created < ? AND (? = 'all' OR (? = 'organizations') = (institution IS NOT NULL))
  ORDER BY bookings.number LIMIT ${AT_ONCE}`;

const asDate = inBerlin({ day: '2-digit', month: '2-digit', year: 'numeric' });
const day = (seconds: unknown) => (seconds ? asDate.format(Number(seconds) * 1000) : '');
const HOUR = 3_600_000;
const DAY = 24 * HOUR;

/** When a day such as 2026-08-01 begins in Berlin, one or two hours before it does in Greenwich. */
export function beginningOf(date: string, days = 0): number {
  const midnight = Date.parse(`${date}T00:00:00Z`) + days * DAY;
  const summer = midnight - 2 * HOUR;
  return hourInBerlin(summer) === 0 ? summer : midnight - HOUR;
}

/** Amounts have the decimal comma of those who read them. */
const amount = (cents: unknown) => (Number(cents) / 100).toFixed(2).replace('.', ',');
/**
 * Spreadsheets take what begins with one of these signs as a formula, and some part a line at other signs than ours: what
 * people have written stays text in all of them.
 */
const safeText = (value: unknown) =>
  String(value ?? '')
    .replace(/[\t\r\n]+/g, ' ')
    .replace(/(^|[;,|])([\s"']*)(?=[=+\-@＝＋－＠])/g, "$1$2'");
const quoted = (value: string) => `"${value.replaceAll('"', '""')}"`;

function lineOf(row: Readonly<Record<string, unknown>>): string {
  const isCredit = Number(row.gross) < 0;
  return [
    safeText(row.label),
    isCredit ? 'Gutschrift' : 'Rechnung',
    day(Number(row.created) / 1000),
    row.organization ? 'Unternehmen' : 'Privat',
    safeText(row.organization ?? row.username ?? row.account),
    safeText(row.customer),
    amount(row.net),
    amount(row.tax),
    amount(row.gross),
    amount(row.vat),
    String(row.currency),
    String(row.provider ?? ''),
    'Test',
    String(row.external ?? ''),
    day(row.began),
    day(row.ended),
    safeText(row.refunded),
  ]
    .map(quoted)
    .join(';');
}

/** Gives the text as a part of a longer one in JSON. */
const inText = (text: string) => Buffer.from(JSON.stringify(text).slice(1, -1));

export async function exportBookings(
  { search }: Pick<Ground, 'search'>,
  { from, to, segment }: ExportRequest,
): Promise<ReadyJson> {
  const times = [from ? beginningOf(from) : 0, to ? beginningOf(to, 1) : Number.MAX_SAFE_INTEGER] as const;
  const parts = [inText(`${HEAD.map(quoted).join(';')}\r\n`)];
  let last = 0;
  for (;;) {
    const rows = await search(ROWS, last, ...times, segment, segment);
    if (rows.length > 0) parts.push(inText(`${rows.map(lineOf).join('\r\n')}\r\n`));
    if (rows.length < AT_ONCE) break;
    last = Number(rows.at(-1)?.number);
  }
  const days = [from, to].filter(Boolean).join('_bis_') || 'alle';
  const frame = JSON.stringify({ ok: true, filename: `Tivora-Buchungen_${days}${ONLY[segment]}.csv` }).slice(0, -1);
  return new ReadyJson([Buffer.from(`${frame},"content":"`), ...parts, Buffer.from('"}')]);
}
