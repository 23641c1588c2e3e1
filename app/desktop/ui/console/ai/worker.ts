// A worker on the server: how much of its day it has used, and what became of its work.
import { html, nothing, type TemplateResult } from 'lit-html';
import { type AiWorker, WORKER_STATES } from '../../../../shared/console/ai-actions.ts';
import { JOB_STATES } from '../../../../shared/console/feedback-jobs.ts';
import { NONE, toTheMinute } from '../../../../shared/console/formats.ts';
import { wordFor } from '../../../../shared/word-for.ts';
import { note } from '../blocks/note.ts';
import { facts, figure, fold, panel } from '../blocks/panel.ts';
import { press } from '../blocks/press.ts';
import type { Page } from '../page.ts';
import { configure } from './edit-worker.ts';
import { count } from './words.ts';

const ANALYSES: Readonly<Record<string, string>> = { ...JOB_STATES, other: 'Anderer Zustand' };

/** A worker as hosts outside may send it: only a part of its fields. */
type PartialWorker = Partial<Omit<AiWorker, 'usage' | 'analyses' | 'health'>> & {
  readonly health?: string;
  readonly usage?: Partial<AiWorker['usage']>;
  readonly analyses?: Partial<NonNullable<AiWorker['analyses']>>;
};

function quota(limit = 0, used = 0): TemplateResult {
  const most = Math.max(1, limit);
  return html`<meter min="0" .max=${most} .low=${most * 0.8} .high=${most * 0.98} optimum="0" .value=${Math.min(most, used)}
    aria-label="Verbrauchtes Tageskontingent"></meter>`;
}

export function workerPanel(page: Page, worker: AiWorker, accounting = ''): TemplateResult {
  const { name, state, health, usage = {}, analyses = {}, lastRun, ...rest }: PartialWorker = worker;
  const { model, enabled, configured, scope } = rest;
  const { states = {}, recordedJobs } = analyses;
  const service = configured ? (enabled ? 'Aktiviert' : 'Pausiert') : 'Nicht eingerichtet';
  return html`<div class="worker">${panel(
    {
      title: name ?? '',
      detail: state && wordFor(WORKER_STATES, state),
      health: health === 'error' ? 'critical' : (health as AiWorker['health'] | undefined),
    },
    html`<div class="tally">${[
      figure({
        label: 'Heute reserviert',
        value: count(usage.used),
        note: 'Aufrufversuche · inklusive Fehler und Tests',
      }),
      figure({
        label: 'Heute noch frei',
        value: count(usage.remaining),
        note: 'Rest bis zum eingerichteten Tageslimit',
      }),
      figure({ label: 'Tageslimit', value: count(usage.limit), note: 'Eigene Grenze für diesen Arbeiter' }),
      figure({
        label: 'Analysen mit Vorschlag',
        value: count(analyses.withProposal),
        note: 'Gespeicherte Feedbackvorgänge insgesamt',
      }),
    ]}</div>`,
    quota(usage.limit, usage.used),
    html`<p class="note">Zähltag: ${usage.day || NONE} · UTC · nächster Zähltag ab 00:00 UTC${accounting ? html`<br>${accounting}` : nothing}</p>`,
    facts(
      [
        ['Modell', model || 'Noch nicht eingerichtet'],
        ['Dienst', service],
        ['Letzter Serverlauf', toTheMinute(lastRun?.at)],
        ['Bestätigte Verbindungstests heute', count(usage.connectionTestsToday)],
        ['Andere reservierte Aufrufversuche heute', count(usage.otherReservedAttemptsToday)],
        ['In der Vorschau automatisch vorbereitet', count(analyses.automaticPrepared)],
        ['Nach Inhaberentscheidung vorbereitet', count(analyses.ownerApprovedPrepared)],
      ],
      ['Nachweis', 'Wert'],
    ),
    note(scope),
    html`<div class="acts">${
      page.may('worker-config')
        ? html`<button type="button" class="btn line small" @click=${press(page, () => configure(page, worker))}>KI-Zugang &amp; Tageslimit einrichten</button>`
        : nothing
    }${fold(
      `analyses-${worker.id}`,
      `Warteschlange und Analysezustände · ${count(recordedJobs)} Vorgänge`,
      facts(
        Object.entries(states).map(([key, many]) => [wordFor(ANALYSES, key), count(many)]),
        ['Zustand', 'Feedbackvorgänge'],
        'one',
      ),
    )}</div>`,
  )}</div>`;
}
