// What the parts of the pages about money share: the newest data, states in words, and folds that stay open.
import { html, type TemplateResult } from 'lit-html';
import type { BillingOverview } from '../../../../shared/console/billing-actions.ts';
import { wordFor } from '../../../../shared/word-for.ts';
import { fold } from '../blocks/panel.ts';
import type { Page } from '../page.ts';

export interface Desk {
  readonly page: Page;
  /** What the page shows now, which may be newer than what a dialogue was opened with. */
  readonly now: BillingOverview;
  /** Shows a text before the line that tells how fresh the page is. */
  say(text: string): void;
  /** Takes what an answer to a change brought, without another question. */
  take(changes: Partial<BillingOverview>): void;
}

const named =
  (names: Readonly<Record<string, string>>) =>
  (key: string | undefined): string | undefined =>
    key && wordFor(names, key);

export const providerName = named({ stripe: 'Stripe', paypal: 'PayPal' });
export const identityName = named({
  not_started: 'Noch nicht begonnen',
  none: 'Noch nicht begonnen',
  pending: 'Prüfung läuft',
  processing: 'Prüfung läuft',
  verified: 'Identität bestätigt',
  rejected: 'Prüfung abgelehnt',
  revoked: 'Bestätigung widerrufen',
  requires_input: 'Weitere Angaben erforderlich',
  requested: 'Manuelle Prüfung angefragt',
  unknown: 'Prüfstatus ungeklärt',
});
export const contractState = named({
  active: 'Aktiv',
  paused: 'Ruht · es wird nichts abgebucht',
  past_due: 'Zahlung überfällig',
  unpaid: 'Nicht bezahlt',
  canceled: 'Beendet',
  refunded: 'Zahlung erstattet',
});
export const orderState = named({
  pending: 'Offen',
  creating: 'Wird angelegt',
  unknown: 'Unbekannt',
  paid: 'Bezahlt',
  expired: 'Abgelaufen',
});
export const cancellationState = named({
  processing: 'In Bearbeitung',
  needs_information: 'Rückfrage nötig',
  completed: 'Erledigt',
});
export const eventState = named({
  open: 'Beim Anbieter offen',
  ended: 'Beim Anbieter beendet',
  succeeded: 'Bestätigt',
  sending: 'Unterwegs',
  sent: 'Zugestellt',
  failed: 'Fehlgeschlagen',
  payment: 'Zahlung',
  refund: 'Rückzahlung',
});

/** What a provider's mode is called. No real money flows in a test. */
export const modeName = (mode: string | undefined): string => (mode === 'live' ? 'Produktiv' : 'TEST');

export const detail = (title: string, content: unknown, open = false): TemplateResult =>
  fold(`billing-detail-${title.replace(/ · \d+/g, '')}`, title, content, open);

/** A button in a row. Where a list has several, only those that wait for somebody have an edge (`line`). */
export const rowButton = (words: string, press: () => unknown, look: 'line' | 'quiet' = 'line'): TemplateResult =>
  html`<button type="button" class="btn ${look} small" @click=${press}>${words}</button>`;
