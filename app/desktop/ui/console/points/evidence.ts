// What an account got its points for.
import { html, nothing } from 'lit-html';
import { number, toTheMinute } from '../../../../shared/console/formats.ts';
import { LEDGER_PAGE, type XpLedgerItem, type XpOverview } from '../../../../shared/console/points-actions.ts';
import { atPanel, pagerButton } from '../blocks/pager.ts';
import { fold, nothingHere, panel } from '../blocks/panel.ts';
import { num, table } from '../blocks/table.ts';
import type { Overview, PointsControls } from './points-filter.ts';

const DIRECTLY = 3;
const STATES: Readonly<Record<string, string>> = {
  credited: 'Gutgeschrieben',
  superseded: 'Ersetzt · nur historisch',
};
const XP = num('XP');

const cellsOf = ({ created, label, kind, points, status }: XpLedgerItem) => [
  toTheMinute(created),
  label || kind,
  number(points),
  STATES[status] ?? (status || 'Unbestätigt'),
];
const origin = ({ provenance, identity }: XpLedgerItem) =>
  html`${provenance || 'Automatisch zugeordneter Arbeitsnachweis'}${
    identity ? fold(`xp:sources:${identity}`, 'Beleg & Quellen', html`<p class="note">Beleg: ${identity}</p>`) : nothing
  }`;

export function work(
  { change, page }: PointsControls,
  { ledger, moreLedger, target, ledgerOffset }: Overview,
  name: string,
) {
  const credited = ledger.filter(({ status }) => status === 'credited').reduce((sum, { points }) => sum + points, 0);
  const heads = ['Zeit', 'Tätigkeit', XP, 'Status'];
  const rows = ledger.map((item) => ({ item, key: `${item.kind} ${item.identity}` }));
  const turn = (label: string, step: number) =>
    pagerButton(label, () => change({ ledgerOffset: Math.max(0, ledgerOffset + step) }), { begin: atPanel });
  return panel(
    { title: 'Arbeitsnachweise', detail: `Ausgewähltes Konto · ${name}` },
    ledger.length === 0
      ? nothingHere('Keine Arbeitsnachweise in diesem Ausschnitt.')
      : html`<p class="note">${number(ledger.length)} ${ledger.length === 1 ? 'Nachweis' : 'Nachweise'} in diesem Ausschnitt · erste drei direkt sichtbar · ${number(credited)} gutgeschriebene XP in dieser Seite.</p>
        ${table(
          heads,
          rows.slice(0, DIRECTLY).map(({ item, key }) => ({ key, cells: cellsOf(item) })),
        )}
        ${fold(
          `xp:ledger:${target}:${ledgerOffset}`,
          `Arbeitsnachweis im Detail aufklappen · ${ledger.length} ${ledger.length === 1 ? 'Eintrag' : 'Einträge'}`,
          table(
            [...heads, 'Herkunft'],
            rows.map(({ item, key }) => ({ key, cells: [...cellsOf(item), origin(item)] })),
          ),
        )}`,
    html`<div class="acts">${ledgerOffset > 0 ? turn('← Vorherige Nachweise', -LEDGER_PAGE) : nothing}${
      moreLedger ? turn('Weitere Nachweise →', LEDGER_PAGE) : nothing
    }<button type="button" class="btn line small"
      @click=${() => page.refresh()}>XP-Ansicht aktualisieren</button></div>`,
  );
}

export const community = ({ community: done }: XpOverview) =>
  panel(
    { title: 'Community-Nachweise', detail: 'Bestätigte, unterschiedliche Aktionen des ausgewählten Kontos' },
    done.length === 0
      ? nothingHere('Noch keine bestätigten Aktionen.')
      : table(
          ['Aktion', num('Anzahl'), XP, 'Erster Nachweis', 'Letzter Nachweis', 'Zuordnung'],
          done.map(({ kind, label, count, points, firstAt, lastAt, classification }) => ({
            key: kind,
            cells: [
              label || kind,
              number(count),
              number(points),
              toTheMinute(firstAt),
              toTheMinute(lastAt),
              classification,
            ],
          })),
        ),
  );

export const learning = ({ learning: { registrationPoints, programs } }: XpOverview) =>
  panel(
    { title: 'Anmeldung, Onboarding & Rundgänge', detail: 'Einmalige Nachweise des ausgewählten Kontos' },
    table(
      ['Einführung', 'Bestätigte Schritte', 'Abschluss', num('XP nach aktuellem Regelstand')],
      programs.map(({ title, confirmed, total, completed, completedAt, points }) => ({
        key: title,
        cells: [
          title,
          `${confirmed} / ${total}`,
          completed ? `Abgeschlossen · ${toTheMinute(completedAt)}` : 'Noch offen',
          number(points),
        ],
      })),
    ),
    html`<p class="note">Registrierung: ${registrationPoints} XP einmal je Konto. Das Onboarding zählt nach allen vier Schritten; die vier Bereiche des App-Rundgangs zählen gemeinsam. Weitere bekannte Rundgänge zählen je einmal. Wiederholen und Abbrechen erzeugen keine zusätzlichen XP. Die Gewichte kannst du unten einstellen; 0 schaltet die Vergütung aus.</p>`,
  );
