// What the providers themselves say of the bookings. What a bank account holds is known to nobody here.
import { html, nothing, type TemplateResult } from 'lit-html';
import type { PaymentProviderEntry, Provider } from '../../../../shared/console/billing-actions.ts';
import { toTheMinute } from '../../../../shared/console/formats.ts';
import type { ConsolePage } from '../../../../shared/console/pages.ts';
import { whenOpen } from '../blocks/folded.ts';
import { note } from '../blocks/note.ts';
import { facts, panel } from '../blocks/panel.ts';
import { press } from '../blocks/press.ts';
import { num, table } from '../blocks/table.ts';
import { money } from './amounts.ts';
import { type Desk, detail, eventState, modeName, providerName, rowButton } from './desk.ts';

const isPayout = (type = '') => /payout|withdrawal/i.test(type);

export function fees(desk: Desk): TemplateResult {
  const { page, now } = desk;
  const { rows = [], note: words } = now.reconciliation ?? {};
  const complete = rows.length > 0 && !rows.some(({ value }) => value.pageIncomplete);

  async function reconcile({ id }: PaymentProviderEntry): Promise<void> {
    const reply = await page.ask('admin-billing-reconcile', { provider: id as Provider });
    const more = reply.hasMore ? ' · weitere Seiten vorhanden, Stand unvollständig' : '';
    desk.say(`Anbieterabgleich: ${reply.fetched ?? 0} Datensätze bestätigt${more}. Kein Bankabgleich bestätigt.`);
    await page.refresh();
  }
  const button = (provider: PaymentProviderEntry) =>
    html`<button type="button" class="btn line small" ?disabled=${!(provider.configured && provider.enabled)}
      @click=${press(page, () => reconcile(provider))}>${provider.name || provider.id} jetzt abgleichen</button>`;

  const single = ({ provider, mode, remote, observed, value }: (typeof rows)[number]) => ({
    key: `${provider} ${remote}`,
    cells: [
      providerName(provider),
      modeName(mode),
      remote,
      eventState(value.type),
      money(value.amountCents, value.currency),
      money(value.feeCents, value.currency),
      money(value.providerNetCents, value.currency),
      eventState(value.status),
      toTheMinute(value.providerCreated),
      toTheMinute(observed),
      value.pageIncomplete ? 'Weitere Seiten offen' : 'Nur abgerufener Anbieterstand',
    ],
  });
  const amounts = ['Brutto', 'Anbietergebühr', 'Netto beim Anbieter'].map(num);
  const heads = ['Anbieter', 'Betrieb', 'Referenz', 'Buchungsart', ...amounts, 'Status', 'Anbieterzeit', 'Abgerufen'];
  return panel(
    {
      title: 'Anbietergebühren & Auszahlungen',
      detail: 'Gespeicherte Anbieterprobe · kein Bankabgleich',
      health: complete ? 'ok' : 'attention',
    },
    note(
      words ||
        'Zahlungsanbieter-Gebühren und Auszahlungen sind noch nicht abgeglichen. Kundenumsatz ist kein Bankeingang oder Gewinn.',
    ),
    page.may('admin-billing-reconcile') ? html`<div class="acts">${(now.providers ?? []).map(button)}</div>` : nothing,
    facts(
      [
        ['Anbieterbuchungen in dieser gespeicherten Ansicht', rows.length],
        ['Bankkontostand', 'Unbekannt · kein Bankzugang eingerichtet'],
        ['Gewinn', 'Nicht berechnet · Einnahmen abzüglich Anbietergebühr sind kein Gewinn'],
        [
          'Auszahlungen beim Anbieter',
          rows.some(({ value }) => isPayout(value.type))
            ? 'Einzelne Anbieterbuchungen vorhanden · Bankeingang nicht bestätigt'
            : 'Kein Auszahlungsnachweis in diesem begrenzten Stand',
        ],
      ],
      ['Nachweis', 'Stand'],
      'one',
    ),
    rows.length > 0
      ? detail(
          'Einzelbuchungen · tatsächliche Gebühren und Netto-Anbieterbeträge',
          whenOpen(() => table([...heads, 'Vollständigkeit'], rows.map(single))),
        )
      : nothing,
  );
}

export function retention({ page }: Desk): TemplateResult {
  const way = (to: ConsolePage, words: string) => (page.mayOpen(to) ? rowButton(words, () => page.go(to)) : nothing);
  return panel(
    { title: 'Abgleich & Aufbewahrung' },
    note(
      'Zahlungseingänge werden über signierte Anbieterereignisse zugeordnet. Wiederholte Ereignisse dürfen keine zweite Buchung erzeugen. Exporte und Einstellungsänderungen sind im Aktionsprotokoll nachvollziehbar.',
    ),
    html`<div class="acts">${way('activity', 'Aktionsprotokoll öffnen')}${way('storage', 'Sicherungen & Aufbewahrung öffnen')}</div>`,
  );
}
