// Invoices as people read and keep them. German, whatever the page speaks: they are documents.
import { escaped } from '../../shared/escaped.ts';
import { money, timeText } from '../../shared/formats.ts';
import type { InvoiceParty, InvoiceRecord } from '../../shared/membership/invoices.ts';
import { saveFile } from '../kit/save-file.ts';

const day = (seconds = 0) => (seconds ? timeText(seconds * 1000, 'invoice') : '—');
const percent = (points = 0) => new Intl.NumberFormat('de-DE').format(points / 100);

const kindOf = ({ kind }: InvoiceRecord) => (kind === 'credit' ? 'Gutschrift' : 'Rechnung');

/** The rows of the document: label and value. */
export function rows(record: InvoiceRecord): (readonly [label: string, value: string])[] {
  const { currency } = record;
  return [
    ['Belegart', kindOf(record)],
    ['Belegnummer', record.number ?? ''],
    ['Datum', day(record.created)],
    ['Leistungszeitraum', `${day(record.period_start)} – ${day(record.period_end)}`],
    ['Zahlungsanbieter', record.provider ?? ''],
    ['Betrieb', record.mode === 'live' ? 'Produktiv' : 'Testbeleg · keine Produktivrechnung'],
    ['Zahlungsreferenz', record.external ?? ''],
    ['Netto', money(record.net ?? 0, currency)],
    [`Steuer (${percent(record.vat_bps)} %)`, money(record.tax ?? 0, currency)],
    ['Brutto', money(record.gross ?? 0, currency)],
  ];
}

/** The lines about one of the two parties; what isn't known is left out. */
export function party(given: InvoiceParty = {}): string[] {
  const { name, address, postal, city, country, email, taxId, vatId } = given;
  const place = [postal, city].filter(Boolean).join(' ');
  const numbers = [taxId && `Steuernummer: ${taxId}`, vatId && `USt-ID: ${vatId}`];
  return [name, address, place, country, email, ...numbers].filter((line): line is string => !!line);
}

const STYLE = `body{font:15px/1.5 system-ui,sans-serif;max-width:800px;margin:40px auto;padding:0 24px;color:#082d50}
section{margin:24px 0}h2{font-size:15px;margin:0}table{width:100%;border-collapse:collapse}
th,td{text-align:left;padding:8px 0;border-bottom:1px solid #d9e8f0}td{text-align:right}
@media print{body{margin:0;max-width:none}}`;

/** The invoice as a whole page that loads nothing. */
export function html(record: InvoiceRecord): string {
  const section = (heading: string, who: InvoiceParty | undefined) =>
    `<section><h2>${heading}</h2>${party(who)
      .map((line) => `<div>${escaped(line)}</div>`)
      .join('')}</section>`;
  const number = escaped(record.number ?? '');
  const table = rows(record).map(([label, value]) => `<tr><th>${escaped(label)}</th><td>${escaped(value)}</td></tr>`);
  return `<!doctype html>
<html lang="de"><head><meta charset="utf-8"><meta name="robots" content="noindex,nofollow">
<meta name="referrer" content="no-referrer"><title>${number} · Tivora</title><style>${STYLE}</style></head>
<body><h1>Tivora · ${kindOf(record)}</h1><p><strong>${number}</strong></p>
${section('Rechnungssteller', record.seller)}${section('Rechnungsempfänger', record.customer)}
<table>${table.join('')}</table>
<p>Unveränderlicher Tivora-Beleg. Kein Kreditkarten- oder Identitätsdokument enthalten.</p></body></html>`;
}

export const download = (record: InvoiceRecord): void =>
  saveFile(`Tivora-${record.number || 'Beleg'}.html`, 'text/html;charset=utf-8', [html(record)]);
