// The addresses from which mails go out, and whether subscribers hear of new versions.
import { html, nothing } from 'lit-html';
import type { MailInventory } from '../../../../shared/console/features-actions.ts';
import { toTheSecond } from '../../../../shared/console/formats.ts';
import { panel, row, sheet } from '../blocks/panel.ts';
import { table } from '../blocks/table.ts';
import { type Open, view } from '../page.ts';
import { releaseNews } from './release-news.ts';

function inventory({ transport, note, addresses, services, lastDelivery }: MailInventory) {
  const last = lastDelivery
    ? `${toTheSecond(lastDelivery.at)} · ${lastDelivery.state}`
    : `${toTheSecond(undefined)} · Kein Versandprotokoll vorhanden`;
  return panel(
    { title: 'E-Mail-Adressen & Verbindungen', detail: transport },
    html`<p class="note">${note}</p>`,
    table(
      ['Adresse', 'Verwendung', 'Nachweis'],
      addresses.map(({ address, purpose, source }) => ({ key: address, cells: [address, purpose, source] })),
    ),
    table(
      ['Dienst', 'Verbindung', 'Letzte Prüfung'],
      services.map(({ label, status, at }) => ({ key: label, cells: [label, status, toTheSecond(at)] })),
    ),
    html`<p class="note">Letzter erfasster Versand: ${last}</p>`,
  );
}

export const open: Open = (page) =>
  view({
    load: () => page.ask('admin-mail', {}),
    draw: (mail) => sheet(row(inventory(mail), page.role === 'owner' ? releaseNews(page, mail.releaseNews) : nothing)),
  });
