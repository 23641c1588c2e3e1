// What the membership's dialogue asks before something costs or ends, where invoices go, and how they look.
import { html, nothing } from 'lit-html';
import type { InvoiceParty } from '../../shared/membership/invoices.ts';
import {
  type BillingCustomer,
  CUSTOMER_FIELDS,
  CUSTOMER_LENGTH,
  type MembershipActions,
} from '../../shared/membership/memberships.ts';
import { mergeWithAddress } from '../../shared/own-changes.ts';
import { UserError } from '../../shared/user-error.ts';
import { keepTyped } from '../kit/form.ts';
import { tryAgain } from '../try-again.ts';
import { type AskPlan, readPage } from './host.ts';
import { download, party, rows } from './invoice-document.ts';
import { openPlanDialog, type PlanDialog } from './plan-dialog.ts';

type Order = MembershipActions['membership-checkout'];

export function order(parts: {
  readonly ask: AskPlan;
  readonly wanted: Pick<Order['in'], 'kind' | 'organizationId' | 'provider'>;
  readonly price: string;
  readonly termsUrl: string | undefined;
  ordered(reply: Order['out']): unknown;
}): void {
  const { ask, wanted, price, termsUrl, ordered } = parts;
  const institution = wanted.kind === 'organization';
  const terms = URL.parse(termsUrl ?? '');
  const readable = terms?.protocol === 'https:' && !terms.username && !terms.password;
  openPlanDialog({
    heading: institution ? 'Unternehmenstarif kostenpflichtig bestellen' : 'Mitgliedschaft kostenpflichtig bestellen',
    body: ({
      act,
    }) => html`<p>${institution ? 'Unternehmenstarif' : 'Verifizierte Mitgliedschaft'}: ${price} pro Monat. Das Abo verlängert sich monatlich bis zur Kündigung. Die endgültigen Vertrags- und Zahlungsangaben werden beim Anbieter angezeigt.</p>
      ${readable ? html`<p><a href=${terms.href} target="_blank" rel="noopener noreferrer" @click=${act(() => readPage(terms.href))}>Vertragsbedingungen lesen</a></p>` : nothing}
      <label class="check"><input type="checkbox" name="accepted"><span>${readable ? 'Ich akzeptiere die Vertragsbedingungen und bestelle' : 'Ich bestelle'} die Mitgliedschaft für ${price} monatlich.</span></label>`,
    foot: ({ act, close, element, signal }) => {
      const go = act(async () => {
        if (!element.querySelector<HTMLInputElement>('[name="accepted"]')?.checked) {
          throw UserError.of('Bitte bestätige zunächst die monatliche kostenpflichtige Mitgliedschaft.');
        }
        const agreed = { returnPath: '/app/', acceptTerms: true, acceptRecurring: true } as const;
        const reply = await ask('membership-checkout', { ...wanted, ...agreed });
        // Anyone who has closed the dialogue meanwhile doesn't want to pay.
        if (signal.aborted) return;
        close();
        ordered(reply);
      });
      return html`<button type="button" class="btn main" @click=${go}>Weiter zur sicheren Zahlung</button>
        <button type="button" class="btn quiet out" @click=${close}>Abbrechen</button>`;
    },
  });
}

export function askToCancel(parts: {
  readonly ask: AskPlan;
  readonly wanted: MembershipActions['membership-cancel']['in'];
  /** The membership rests, and nothing of it is paid now. */
  readonly atOnce: boolean;
  done(): unknown;
}): void {
  openPlanDialog({
    heading: 'Mitgliedschaft kündigen',
    body: () =>
      html`<p>${parts.atOnce ? 'Die Mitgliedschaft ruht und endet damit sofort. Es wird nichts mehr abgebucht.' : 'Die Verlängerung wird beendet. Dein bezahlter Zeitraum bleibt erhalten.'} Dein kostenloses Tivora-Konto und deine veröffentlichten Inhalte bleiben bestehen.</p>`,
    foot: ({ act, close }) => {
      const end = act(async () => {
        await parts.ask('membership-cancel', parts.wanted);
        close();
        parts.done();
      });
      return html`<button type="button" class="btn bad" @click=${end}>${parts.atOnce ? 'Sofort kündigen' : 'Zum Laufzeitende kündigen'}</button>
        <button type="button" class="btn quiet out" autofocus @click=${close}>Mitgliedschaft behalten</button>`;
    },
  });
}

/** The label of each field, and the name by which a browser fills it in. */
const FIELDS: Readonly<Record<keyof BillingCustomer, readonly [label: string, autocomplete: string]>> = {
  name: ['Name des Rechnungsempfängers', 'name'],
  address: ['Straße und Hausnummer', 'street-address'],
  postal: ['Postleitzahl', 'postal-code'],
  city: ['Ort', 'address-level2'],
  country: ['Ländercode (z. B. DE)', 'country'],
  email: ['E-Mail für Rechnungen', 'email'],
};

const customerIn = (party: InvoiceParty = {}) =>
  Object.fromEntries(CUSTOMER_FIELDS.map((name) => [name, party[name] ?? ''])) as BillingCustomer;

export function editCustomer(parts: { readonly ask: AskPlan; readonly customer: InvoiceParty; done(): unknown }): void {
  const shown = customerIn(parts.customer);
  const address = CUSTOMER_FIELDS.filter((name) => name !== 'email');
  const merge = mergeWithAddress(shown, address, () => {
    throw UserError.of(
      'Du hast die Rechnungsanschrift inzwischen woanders geändert. Speichere noch einmal, wenn gelten soll, was hier steht.',
    );
  });
  const field = (name: keyof BillingCustomer) => {
    const [label, autocomplete] = FIELDS[name];
    return html`<label class="field"><span>${label}</span><input class="input" name=${name} dir="auto" required
      type=${name === 'email' ? 'email' : 'text'} autocomplete=${autocomplete} maxlength=${CUSTOMER_LENGTH}
      value=${shown[name]}></label>`;
  };
  const save = ({ act, close, element }: PlanDialog) =>
    act(async () => {
      const form = element.querySelector('form') as HTMLFormElement;
      if (!form.reportValidity()) return;
      const data = new FormData(form);
      const customer = Object.fromEntries(
        CUSTOMER_FIELDS.map((name) => [name, String(data.get(name)).trim()]),
      ) as BillingCustomer;
      // Another device may have changed the other fields since they were shown here.
      const now = await parts.ask('membership-status', {});
      await parts.ask('billing-customer-save', { customer: merge(customer, customerIn(now.customer)) });
      close();
      parts.done();
    });
  const form = openPlanDialog({
    heading: 'Rechnungsdaten',
    body: (
      dialog,
    ) => html`<p class="note">Nur die notwendigen Rechnungsdaten. Keine Kreditkarten-, Konto- oder Ausweisdaten eingeben.</p>
      <form id="billing-customer" class="customer" @submit=${save(dialog)}>${CUSTOMER_FIELDS.map(field)}</form>`,
    foot: ({ close }) => html`<button form="billing-customer" class="btn main">Rechnungsdaten speichern</button>
      <button type="button" class="btn quiet out" @click=${close}>Abbrechen</button>`,
  });
  keepTyped(form);
}

export async function showInvoice(ask: AskPlan, id: string): Promise<void> {
  let invoice: MembershipActions['membership-invoice']['out']['invoice'] | undefined;
  const lines = (heading: string, who: InvoiceParty | undefined) =>
    html`<section><h3>${heading}</h3>${party(who).map((line) => html`<p dir="auto">${line}</p>`)}</section>`;
  const dialog = openPlanDialog({
    heading: 'Dein Rechnungsbeleg',
    className: 'invoice-dialog',
    body: () =>
      invoice
        ? html`<h3>${invoice.number}</h3><div class="parties">${lines('Rechnungssteller', invoice.seller)}${lines('Rechnungsempfänger', invoice.customer)}</div>
            <dl>${rows(invoice).map(([label, value]) => html`<div><dt>${label}: </dt><dd>${value}</dd></div>`)}</dl>`
        : nothing,
    foot: ({ close }) =>
      html`${
        invoice
          ? html`<button type="button" class="btn main" @click=${() => invoice && download(invoice)}>Beleg speichern (HTML / druckbar)</button>`
          : nothing
      }<button type="button" class="btn quiet out" @click=${close}>Schließen</button>`,
  });
  const retry = tryAgain(load, dialog.signal);
  async function load(): Promise<void> {
    dialog.say('Beleg wird geladen …');
    try {
      ({ invoice } = await ask('membership-invoice', { id }));
      dialog.say('');
    } catch (error) {
      dialog.say((error as Error).message, 'bad');
      retry.after(error);
    }
  }
  await load();
}
