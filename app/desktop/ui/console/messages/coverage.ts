// Who can receive a message at all, and which errors apps reported.
import { html } from 'lit-html';
import { number, toTheMinute } from '../../../../shared/console/formats.ts';
import type { OperatorMessagesOverview } from '../../../../shared/console/messages-actions.ts';
import { fold, nothingHere, panel } from '../blocks/panel.ts';
import { badge } from '../blocks/signs.ts';
import { num, table } from '../blocks/table.ts';
import { PLATFORMS } from './words.ts';

export const coverage = ({ coverage: { note, relay, reportedClients } }: OperatorMessagesOverview) =>
  panel(
    { title: 'Empfangsfähigkeit & verbundene Versionen', detail: 'Ältere und offline Apps bleiben sichtbar' },
    html`<p class="note">${note}</p>`,
    relay.available
      ? html`<div class="short">${table(
          ['Verbundene Plattform / Version', num('Verbindungen'), 'Meldungsempfang'],
          relay.versions.map(({ label, count, messageSupport }) => ({
            key: label,
            cells: [
              label,
              number(count),
              messageSupport === 'unavailable'
                ? badge('Noch nicht eingebaut · keine Zustellung behauptet', 'attention')
                : 'Nicht je Gerät bestätigt',
            ],
          })),
          { empty: 'Gerade ist keine App verbunden.' },
        )}</div>`
      : html`<p class="note">Der bestehende Verbindungsbestand ist aktuell nicht bestätigt. Keine Null angenommen.</p>`,
    fold(
      'operator:clients',
      'Gemeldete Empfänger als Tabelle aufklappen',
      table(
        [
          'Konto / Sitzung',
          'Plattform',
          'Version',
          'Stand',
          'Letzte Meldung',
          'Reparaturfunktion',
          'Letzter Fehlercode',
        ],
        reportedClients.map(({ id, username, platform, version, fresh, last_seen, capabilities, last_error }) => ({
          key: id,
          cells: [
            username ?? html`<span class="muted">Sitzung ohne Namen</span>`,
            PLATFORMS[platform] ?? platform,
            version ?? 'Version nicht gemeldet',
            fresh
              ? badge('Empfänger gemeldet · letzte 5 Minuten', 'online')
              : badge('Letzter bekannter Stand', 'unknown'),
            toTheMinute(last_seen),
            capabilities.appRepair === 1
              ? 'Lokale Reparatur gemeldet'
              : html`<span class="muted">Keine lokale Reparatur gemeldet</span>`,
            last_error,
          ],
        })),
        { empty: 'Noch hat niemand nach Meldungen gefragt.' },
      ),
    ),
    html`<p class="note">Eine gemeldete Fähigkeit oder ein angeklickter Knopf ist kein Nachweis einer erfolgreichen Installation. Browserbenachrichtigungen werden nicht ungefragt aktiviert; Windowshinweise verwenden nur generischen Text.</p>`,
  );

export const errorCodes = ({ events }: OperatorMessagesOverview) =>
  panel(
    { title: 'Begrenzte Fehlerkennungen', detail: 'Letzte 24 Stunden · keine Inhalte oder Seitenadressen' },
    events.length === 0
      ? nothingHere('Niemand hat einen Fehler gemeldet.')
      : html`<div class="short">${table(
          ['Fehlerkennung', num('Meldungen'), num('Zuletzt')],
          events.map(({ code, count, lastAt }) => ({ key: code, cells: [code, number(count), toTheMinute(lastAt)] })),
        )}</div>`,
  );
