// What members have reported, and who has to decide about it.
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { counted } from '../../../../shared/console/formats.ts';
import type { ReportFilter, ReportsActions } from '../../../../shared/console/reports-actions.ts';
import { filters } from '../blocks/filters.ts';
import { nothingHere, panel } from '../blocks/panel.ts';
import { press } from '../blocks/press.ts';
import { type Open, view } from '../page.ts';
import { reportCard } from './report-card.ts';
import { pages, reportFilter } from './report-filter.ts';
import { STATES } from './report-words.ts';

const FILTERS: Readonly<Record<ReportFilter, string>> = {
  active: 'Offen & in Bearbeitung',
  all: 'Alle Zustände',
  ...STATES,
};

const isCount = (value: unknown): value is number => Number.isSafeInteger(value);

function summaryOf({ summary }: ReportsActions['admin-content-reports']['out']): string {
  const { available, count, entries } = summary ?? {};
  if (available !== true || !isCount(count) || !isCount(entries)) return 'Aktueller Gesamtzähler nicht bestätigt.';
  const things = counted(count, 'betroffener Inhalt', 'betroffene Inhalte');
  return `${things} · ${counted(entries, 'offene Meldung', 'offene Meldungen')}.`;
}

export const open: Open = (page) =>
  view({
    load: () => pages.placed(page.ask('admin-content-reports', { ...reportFilter, cursor: pages.at })),
    draw(reply) {
      const change = (values: object = {}) => {
        Object.assign(reportFilter, values);
        pages.first();
        return page.refresh();
      };
      return html`${filters({
        choices: [
          { name: 'status', label: 'Meldungsstatus', options: FILTERS, list: true },
          {
            name: 'category',
            label: 'Meldegrund',
            options: { all: 'Alle Meldegründe', ...reply.categories },
            list: true,
          },
        ],
        values: reportFilter,
        deeds: html`<button type="button" class="btn line small" @click=${press(page, () => change())}>Aktualisieren</button>`,
        note: summaryOf(reply),
        change,
      })}
      ${panel(
        { title: 'Gemeldete Inhalte', detail: 'Verfasser, Melder und geschützte Vorschau', look: 'repeats' },
        reply.items.length > 0
          ? html`<div class="rows">${repeat(
              reply.items,
              ({ source, id }) => `${source} ${id}`,
              (item) => reportCard(page, item),
            )}</div>`
          : nothingHere('Keine passenden Meldungen.'),
      )}
      <div class="below">${pages.ways(reply.nextCursor, page.refresh, { newest: false })}</div>`;
    },
  });
