// The four pages about money. They have the same head: four figures, and whether everything is set up.
import { html, nothing, type TemplateResult } from 'lit-html';
import {
  BILLING_LISTED,
  type BillingOverview,
  type BillingSegment,
} from '../../../../shared/console/billing-actions.ts';
import { toTheMinute } from '../../../../shared/console/formats.ts';
import type { ConsolePage } from '../../../../shared/console/pages.ts';
import { whyFailed } from '../blocks/attempt.ts';
import { note } from '../blocks/note.ts';
import { panel, sheet } from '../blocks/panel.ts';
import { type Open, view } from '../page.ts';
import { segments } from './amounts.ts';
import { cancellations, events } from './cancellations.ts';
import { company } from './company.ts';
import { contracts, orders } from './contracts.ts';
import type { Desk } from './desk.ts';
import { createDocuments } from './documents.ts';
import { figures } from './figures.ts';
import { identities } from './identities.ts';
import { contributions, identityNote, paymentMethods } from './providers.ts';
import { readiness } from './readiness.ts';
import { fees, retention } from './reconciliation.ts';

const INTRO: Readonly<Record<BillingSegment, readonly [title: string, text: string]>> = {
  private: [
    'Private Mitgliedschaften',
    'Die freiwillige verifizierte Mitgliedschaft kostet 1,38 Euro pro Monat. Eine bestätigte Identität und eine bestätigte aktive Zahlung sind gemeinsam erforderlich. Die kostenlosen Grundfunktionen bleiben erhalten.',
  ],
  organizations: [
    'Unternehmensabrechnung',
    'Unternehmenszugänge und private Mitgliedschaften werden getrennt geführt. Jeder Vertreter verwendet seinen eigenen persönlichen Account.',
  ],
  accounting: [
    'Buchhaltung & Belege',
    'Bestätigte Zahlungen, Rechnungen und Gutschriften nachvollziehen und für die Buchhaltung exportieren. Eine offene Bestellung ist noch kein Zahlungseingang.',
  ],
  providers: [
    'Zahlungsanbieter & Identitätsprüfung',
    'Zahlungen und Identitätsnachweise laufen auf den geschützten Seiten des Anbieters. Tivora speichert keine Kreditkartennummern oder Ausweiskopien.',
  ],
};
const TABS: readonly (readonly [page: ConsolePage, label: string])[] = [
  ['memberships', 'Privat'],
  ['company-billing', 'Unternehmen'],
  ['accounting', 'Buchhaltung'],
  ['payments', 'Zahlungsanbieter'],
];

/**
 * Whether a list is as long as the server sends it: anyone who looks for an older entry would think that it was never
 * there.
 */
const isCut = ({ identities, subscriptions, orders, invoices, cancellations }: BillingOverview) =>
  [identities, subscriptions, orders, invoices, cancellations].some((list = []) => list.length >= BILLING_LISTED);
const CUT = `Lange Listen zeigen hier ${BILLING_LISTED} Einträge: zuerst, was auf jemanden wartet, dann die neuesten. Ältere Belege stehen im Export der Buchhaltung.`;

export const open: Open = (page) => {
  const segment = segments[page.key] ?? 'private';
  const documents = createDocuments(page);
  let overview: BillingOverview = { at: 0 };
  let statusText = '';
  let failure = '';
  const desk: Desk = {
    page,
    get now() {
      return overview;
    },
    say(text) {
      statusText = text;
      page.redraw();
    },
    take(changes) {
      newerParts = { ...newerParts, ...changes };
      page.redraw();
    },
  };
  /** Parts that answers to changes brought: they are newer than the last load. */
  let newerParts: Partial<BillingOverview> = {};

  const parts: Readonly<Record<BillingSegment, () => unknown>> = {
    private: () => html`${identities(desk)}${contracts(desk)}${orders(desk)}`,
    organizations: () => html`${company(desk)}${contracts(desk)}${orders(desk)}`,
    accounting: () =>
      html`${documents(desk)}${fees(desk)}${events(desk)}${contracts(desk)}${orders(desk)}${cancellations(desk)}${retention(desk)}`,
    providers: () =>
      html`<div class="row split turned">${contributions(desk)}${paymentMethods(desk)}</div>${identityNote(desk)}`,
  };

  function tabs(): TemplateResult {
    const tab = ([key, label]: (typeof TABS)[number]) =>
      html`<button type="button" aria-current=${segments[key] === segment ? 'page' : nothing} @click=${() => page.go(key)}>${label}</button>`;
    const shown = TABS.filter(([key]) => key === page.key || page.mayOpen(key));
    return html`<div class="lines" role="navigation" aria-label="Abrechnung">${shown.map(tab)}</div>`;
  }

  return view({
    async load() {
      const partsAtStart = newerParts;
      try {
        const found = await page.ask('admin-billing', { segment });
        // A part that came after the question may be missing in its answer.
        if (newerParts === partsAtStart) newerParts = {};
        failure = '';
        return found;
      } catch (error) {
        failure = `Abrechnungsstand nicht bestätigt: ${whyFailed(error)}. Vorhandene Werte bleiben sichtbar.`;
        page.redraw();
        throw error;
      }
    },
    draw(reply) {
      overview = { ...reply, ...newerParts };
      const [title, text] = INTRO[segment];
      const fresh = `Zuletzt aktualisiert ${toTheMinute(overview.at)} · Bestätigte Serverdaten.`;
      return html`${panel(
        { title, look: 'intro' },
        note(text, ...(isCut(overview) ? [CUT] : [])),
        tabs(),
        html`<p role="status">${[statusText, failure || fresh].filter(Boolean).join(' ')}</p>`,
      )}
      ${sheet(html`<div class="row split">${figures(desk)}${readiness(desk)}</div>`, parts[segment]())}`;
    },
  });
};
