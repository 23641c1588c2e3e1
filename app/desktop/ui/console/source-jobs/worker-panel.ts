// The worker that prepares changes of the source: how it stands and what it may spend, and its jobs beside that.
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { money, NONE, toTheMinute } from '../../../../shared/console/formats.ts';
import type { DevelopmentWorker, JobSummary } from '../../../../shared/console/source-jobs-actions.ts';
import { note } from '../blocks/note.ts';
import { facts, panel } from '../blocks/panel.ts';
import { press } from '../blocks/press.ts';
import type { Page } from '../page.ts';
import { configure, credential } from './edit-worker.ts';
import { detail } from './open-job.ts';
import { submit } from './submit-job.ts';
import { jobHealth, stateName } from './words.ts';

const MICROS_PER_CENT = 10_000;
const euro = (micros = 0) => money(micros / MICROS_PER_CENT);

const workerFacts = ({ scope, budget, ...worker }: DevelopmentWorker): TemplateResult =>
  html`<div>${note(scope)}${facts(
    [
      ['Modell', worker.model || NONE],
      ['Eigener API-Zugang', worker.configured ? 'Eingerichtet' : 'Fehlt'],
      ['Automatische Bearbeitung', worker.enabled ? 'Aktiviert' : 'Pausiert'],
      ['Letzter bestätigter Serverlauf', toTheMinute(worker.lastRun?.at)],
      [
        'PC darf ausgeschaltet sein',
        worker.runsWithPcOff === true ? 'Serverlauf frisch bestätigt' : 'Noch nicht bestätigt',
      ],
      ['Monatliches internes Limit', euro(budget?.limitMicros)],
      ['Bestätigte Schätzung und offene Reservierungen', euro(budget?.committedAndReservedMicros)],
      ['Für neue Arbeit verfügbar', euro(budget?.remainingMicros)],
      ['Preisprüfung gültig bis', toTheMinute(budget?.priceBookValidUntil)],
    ],
    ['Eigenschaft', 'Stand'],
    'one',
  )}${note(budget?.conversionMeaning)}</div>`;

const card = (page: Page, job: JobSummary): TemplateResult =>
  html`<div class="entry" data-health=${jobHealth(job.state)}><b>${job.title}</b><small><span class="state">${stateName(job.state)}</span> · ${toTheMinute(job.updated)}</small>${
    page.may('admin-development-detail')
      ? html`<button type="button" class="btn line small" @click=${press(page, () => detail(page, job))}>Auftrag &amp; Ergebnis öffnen</button>`
      : nothing
  }</div>`;

export function workerPanel(page: Page, worker: DevelopmentWorker | undefined): unknown {
  if (!worker) return nothing;
  const deed = (right: string, words: string, look: string, run: (page: Page, worker: DevelopmentWorker) => void) =>
    page.may(right)
      ? html`<button type="button" class="btn ${look} small" @click=${press(page, () => run(page, worker))}>${words}</button>`
      : nothing;
  const { limitations = [], sourceCatalog, jobs = [] } = worker;
  return html`<div class="developer">${panel(
    { title: 'Eigener Entwicklungsarbeiter', detail: stateName(worker.state) },
    workerFacts(worker),
    html`<div><div class="acts">${deed('admin-development-credential', 'Entwicklungszugang verwalten', 'line', credential)}${deed(
      'admin-development-configure',
      'Arbeiter & Monatslimit einstellen',
      'line',
      configure,
    )}${deed('admin-development-submit', 'Entwicklungsauftrag erteilen', 'main', submit)}</div>
    ${limitations.map((text) => note(text))}${
      sourceCatalog?.available
        ? nothing
        : note('Das geprüfte Quellpaket ist noch nicht eingerichtet; neue Aufträge sind gesperrt.')
    }${
      jobs.length > 0
        ? html`<div class="rows">${repeat(
            jobs,
            ({ id }) => id,
            (job) => card(page, job),
          )}</div>`
        : html`<p>Noch keine Entwicklungsaufträge erteilt.</p>`
    }</div>`,
  )}</div>`;
}
