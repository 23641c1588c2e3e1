// What we ask of the product, and how far the public state and the next one are with it.
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { icon } from '../../../../../page/kit/icon.ts';
import { counted } from '../../../../../shared/console/formats.ts';
import type { AuditColor, AuditRow } from '../../../../../shared/console/review-history.ts';
import type { ReviewWorkspace } from '../../../../../shared/console/review-workspace.ts';
import { filters } from '../../blocks/filters.ts';
import { folded } from '../../blocks/folded.ts';
import { nothingHere } from '../../blocks/panel.ts';
import type { DevelopmentPage } from '../ground/controls.ts';
import { type AuditOrder, LEVELS, type RankedRow, rankRows } from './audit-levels.ts';

const CHOICES = [
  { name: 'color', label: 'Nach Statusfarbe filtern', list: true, options: { all: 'Alle Farben', ...LEVELS } },
  {
    name: 'order',
    label: 'Anforderungsabgleich sortieren',
    list: true,
    options: {
      severity: 'Nach Farbe · Rot zuerst',
      reverse: 'Nach Farbe · Grün zuerst',
      original: 'Ursprüngliche Reihenfolge',
    },
  },
] as const;

const requirement = ({ level, status, title, detail, evidence }: RankedRow) =>
  html`<details class="fold requirement" data-level=${level} data-state-key=${`audit-${title}`}>
    <summary>${icon('shut', 's')}<i></i><span>${status} · ${title}</span></summary>
    <div><p>${detail}</p><p class="note">Nachweis: ${evidence}</p></div></details>`;

function content(rows: readonly AuditRow[], page: DevelopmentPage): TemplateResult {
  const choice = page.keep('audit', () => ({ color: 'all' as AuditColor | 'all', order: 'severity' as AuditOrder }));
  const shownRows = rankRows(rows, choice.color, choice.order);
  return html`<p class="note">Farbe und Text zeigen den Umsetzungsstand. Ein grüner Eintrag bestätigt den angegebenen Nachweis; er ersetzt keinen Test auf jedem Gerät.</p>
    <ul class="levels-legend">${Object.entries(LEVELS).map(([level, words]) => html`<li data-level=${level}><i></i>${words}</li>`)}</ul>
    ${filters({
      choices: CHOICES,
      values: choice,
      change(values) {
        Object.assign(choice, values);
        page.redraw();
      },
    })}
    <div class="requirements">${repeat(shownRows, ({ title }) => title, requirement)}${
      shownRows.length > 0 ? nothing : nothingHere('Keine Punkte in dieser Farbe.')
    }</div>`;
}

export const audit = (
  { release: { audit: rows = [] } }: ReviewWorkspace,
  page: DevelopmentPage,
): TemplateResult | typeof nothing =>
  rows.length > 0
    ? folded(
        {
          key: 'audit',
          title: 'Anforderungsabgleich · veröffentlichter Stand und Vorschau',
          detail: `${counted(rows.length, 'Punkt', 'Punkte')} · aufklappen`,
        },
        () => content(rows, page),
      )
    : nothing;
