// Invoices and credit notes: reading one, giving a payment back, and the file for the bookkeeper.
import { html, nothing, type TemplateResult } from 'lit-html';
import { download, party, rows as rowsOf } from '../../../../page/membership/invoice-document.ts';
import { type BillingDocument, REFUND_REASON_LENGTH } from '../../../../shared/console/billing-actions.ts';
import type { InvoiceParty } from '../../../../shared/membership/invoices.ts';
import { openEdit, openReading } from '../blocks/dialogs.ts';
import { fields } from '../blocks/fields.ts';
import { note } from '../blocks/note.ts';
import { facts, nothingHere, panel } from '../blocks/panel.ts';
import { named, num, table } from '../blocks/table.ts';
import type { Page } from '../page.ts';
import { dateOf, money } from './amounts.ts';
import { type Desk, detail, rowButton } from './desk.ts';
import { createExport } from './export-bookings.ts';

const KINDS: Readonly<Record<string, string>> = { credit: 'Gutschrift', refund: 'Erstattung' };

function openInvoice(page: Page, { id, number }: BillingDocument): void {
  const lines = (heading: string, who: InvoiceParty | undefined) =>
    html`<section><h3>${heading}</h3>${party(who).map((line) => html`<p dir="auto">${line}</p>`)}</section>`;
  openReading(page, {
    heading: `Rechnungsbeleg · ${number || id}`,
    loading: 'Beleg wird geladen …',
    load: async () => (await page.ask('admin-billing-invoice', { id })).invoice,
    body: (invoice) => html`<h3 class="stand">${invoice.number}</h3>
      <div class="parties">${lines('Rechnungssteller', invoice.seller)}${lines('Rechnungsempfänger', invoice.customer)}</div>
      ${facts(rowsOf(invoice))}`,
    foot: (invoice, { close }) =>
      html`<button type="button" class="btn main" @click=${() => download(invoice)}>Beleg speichern (HTML / druckbar)</button>
        <button type="button" class="btn quiet out" @click=${close}>Schließen</button>`,
  });
}

function refund(page: Page, document: BillingDocument, ledger: string): void {
  const { id, number, organization, username, user, grossCents, currency } = document;
  let message = '';
  openEdit(page, {
    heading: 'Vollständige Erstattung prüfen',
    about: id,
    intro: () => note(`${number || id} · ${organization || username || user}`),
    fields:
      () => html`<p>Dies fordert eine tatsächliche vollständige Rückzahlung von <b class="sum">${money(grossCents, currency)}</b> beim Zahlungsanbieter an. Erst die bestätigte Anbieterantwort erzeugt die Gutschrift. Ein unklarer Status darf nicht durch erneutes Absenden umgangen werden.</p>
      ${fields({ reason: { label: 'Begründung für die Rückzahlung', type: 'lines', max: REFUND_REASON_LENGTH, required: true } }, {})}
      ${note('Läuft der damit bezahlte Monat noch, endet der Vertrag mit der Erstattung sofort. Einen neuen kann nur das Mitglied selbst bestellen.')}
      <label class="check"><input type="checkbox" name="checked" required><span>Ich habe den Beleg und die vollständige Erstattung geprüft.</span></label>`,
    send: 'Erstattung verbindlich anfordern',
    async submit(data) {
      const reply = await page.ask('admin-billing-refund', { ledger, reason: String(data.get('reason')) });
      message = reply.message ?? '';
    },
    told: () => ({
      text: message || 'Erstattung angefordert; die Zahlungsbestätigung steht aus.',
      label: 'Schließen & aktualisieren',
      goOn: page.refresh,
    }),
  });
}

/** Makes the panel with all documents, once for each view: it keeps the file that was made last. */
export function createDocuments(page: Page): (desk: Desk) => TemplateResult {
  const bookings = createExport(page);
  const mayRefund = () => page.may('admin-billing-refund');
  const mayRead = () => page.may('admin-billing-invoice');

  return ({ now: { invoices = [] } }) => {
    const rows = invoices.map((document) => {
      const { id, number, kind, organization, username, user, netCents, taxCents, grossCents, currency, ledger } =
        document;
      const refundable = kind === 'invoice' && ledger && mayRefund() ? ledger : undefined;
      return {
        key: id,
        cells: [
          html`<b>${number || id}</b>`,
          organization ? `Unternehmen · ${organization}` : `Privat · ${username || user}`,
          KINDS[kind] ?? 'Rechnung',
          money(netCents, currency),
          money(taxCents, currency),
          html`<b>${money(grossCents, currency)}</b>`,
          dateOf(document),
          html`<span class="acts">${mayRead() ? rowButton('Beleg öffnen', () => openInvoice(page, document)) : nothing}${
            refundable ? rowButton('Erstattung prüfen', () => refund(page, document, refundable), 'quiet') : nothing
          }</span>`,
        ],
      };
    });
    const sums = ['Netto', 'Steuer', 'Brutto'].map(num);
    return panel(
      { title: 'Rechnungen & Gutschriften', detail: 'Belege werden nach bestätigten Zahlungen erzeugt' },
      rows.length > 0
        ? html`<div class="documents">${table(['Beleg', 'Bereich / Konto', 'Art', ...sums, named('Datum'), 'Beleg / Erstattung'], rows, { look: 'list dense' })}</div>`
        : nothingHere(
            'Noch keine bestätigten Belege. Es werden keine Rechnungen für einen kostenlosen Pilot oder eine unbestätigte Bestellung erfunden.',
          ),
      page.may('admin-billing-export')
        ? detail(
            'Buchungsdaten exportieren',
            html`${bookings()}${note(
              'Der Export enthält die tatsächlichen Belegwerte und getrennte Steuerbeträge. Für eine Rechnungskorrektur wird ein neuer Gegenbeleg benötigt; bestehende Nummern werden nicht umgeschrieben.',
            )}`,
          )
        : nothing,
    );
  };
}
