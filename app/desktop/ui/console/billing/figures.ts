// The four figures that all pages about money begin with. Pressed, each tells what is behind it.
import { html, type TemplateResult } from 'lit-html';
import { toTheMinute } from '../../../../shared/console/formats.ts';
import type { ConsolePage } from '../../../../shared/console/pages.ts';
import { openReading } from '../blocks/dialogs.ts';
import { note } from '../blocks/note.ts';
import { figure } from '../blocks/panel.ts';
import { num, table } from '../blocks/table.ts';
import { dateOf, money } from './amounts.ts';
import { type Desk, identityName } from './desk.ts';

interface Behind {
  readonly title: string;
  readonly value: string;
  readonly small: string;
  readonly main?: ConsolePage;
  readonly body?: () => TemplateResult;
}

const WAITING = ['pending', 'requested', 'requires_input', 'unknown'];
const KINDS: Readonly<Record<string, string>> = { invoice: 'Rechnung', credit: 'Gutschrift', refund: 'Erstattung' };

function openBehind({ page, now }: Desk, { title, value, small, main = 'memberships', body }: Behind): void {
  openReading(page, {
    heading: title,
    load: async () => now,
    body: () => html`<p class="sum">${value}</p><p>${small}</p><p class="note">Datenstand: ${toTheMinute(now.at)}</p>
      ${
        body?.() ??
        note(
          'Die Hauptansicht enthält Verträge, Identitätsprüfungen und den tatsächlichen Zahlungsstatus. Ein bestätigtes Abonnement und eine verifizierte Identität sind getrennte Nachweise.',
        )
      }`,
    foot(_, { close }) {
      const leave = () => {
        close();
        page.go(main);
      };
      return html`<button type="button" class="btn main" @click=${leave}>Hauptansicht öffnen</button>
        <button type="button" class="btn quiet out" @click=${close}>Schließen</button>`;
    },
  });
}

export function figures(desk: Desk): TemplateResult {
  const { counts = {}, identities = [], invoices = [] } = desk.now;
  const { paidPrivate = 0, verifiedPrivate = 0, pendingIdentity = 0, paidCents = 0, refundCents = 0 } = counts;
  const pendingIdentities = () =>
    table(
      ['Konto', 'Status', 'Letzte Änderung'],
      identities
        .filter(({ status }) => WAITING.includes(status))
        .map(({ user, username, status, updated }) => ({
          key: user,
          cells: [username ?? user, identityName(status), toTheMinute(updated)],
        })),
    );
  const documents = () =>
    table(
      ['Rechnung', 'Art', num('Betrag'), 'Zeit'],
      invoices.map(({ id, number, kind, grossCents, currency, created }) => ({
        key: id,
        cells: [number ?? id, KINDS[kind] ?? kind, money(grossCents, currency), dateOf({ created })],
      })),
    );
  const all: readonly Behind[] = [
    { title: 'Private Abos', value: String(paidPrivate), small: 'Bestätigt bezahlt' },
    { title: 'Verifizierte Mitglieder', value: String(verifiedPrivate), small: 'Identität und Zahlung bestätigt' },
    {
      title: 'Offene Identitätsprüfungen',
      value: String(pendingIdentity),
      small: 'Benötigen Prüfung oder Anbieterantwort',
      body: pendingIdentities,
    },
    {
      title: 'Bestätigte Einnahmen',
      value: money(paidCents),
      small: `Erstattungen ${money(refundCents)}`,
      main: 'accounting',
      body: documents,
    },
  ];
  return html`<div class="row four">${all.map((each) =>
    figure({
      label: each.title,
      value: each.value,
      note: each.small,
      press: { label: `${each.title} · ${each.value}. Details öffnen`, run: () => openBehind(desk, each) },
    }),
  )}</div>`;
}
