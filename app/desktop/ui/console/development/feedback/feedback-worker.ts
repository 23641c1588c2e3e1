// What feedback has already changed for everybody, and the server's worker that prepares such changes.
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { FeedbackJob } from '../../../../../shared/console/feedback-jobs.ts';
import type { ReviewWorkspace } from '../../../../../shared/console/review-workspace.ts';
import { folded } from '../../blocks/folded.ts';
import { panel } from '../../blocks/panel.ts';
import { shortId } from '../../blocks/signs.ts';
import type { DevelopmentPage } from '../ground/controls.ts';
import { pageLink, when } from '../ground/links.ts';
import { titleOf } from './feedback-jobs.ts';

function closedJob(job: FeedbackJob): TemplateResult {
  const { ticket, summary, body, publishedVersion, archivedAt } = job;
  const end = publishedVersion ? `Veröffentlicht in Tivora ${publishedVersion}` : 'Erledigt';
  const words = summary || body;
  return html`<div class="closed"><h3>${titleOf(job)}</h3><span>${end}${archivedAt ? ` · ${when(archivedAt)}` : nothing}</span>
    <p class="note">Vorgang ${shortId(ticket)}</p>${words ? html`<p>${words}</p>` : nothing}</div>`;
}

export const feedbackArchive = ({ feedbackArchive: jobs = [] }: ReviewWorkspace): TemplateResult | typeof nothing =>
  jobs.length > 0
    ? folded(
        { key: 'feedback-archive', title: 'Feedback-Archiv' },
        () => html`<div class="rows">${repeat(jobs, ({ ticket }) => ticket, closedJob)}</div>`,
      )
    : nothing;

export function feedbackWorker({ worker }: ReviewWorkspace, page: DevelopmentPage): TemplateResult {
  const { enabled, configured, model, maxDailyCalls, lastRun } = worker;
  return panel(
    {
      title: 'Serverseitige Bearbeitung',
      health: lastRun.ok === false ? 'attention' : 'ok',
      deeds: pageLink(page.console, 'ai', 'KI, Kontingente & Arbeiter öffnen'),
    },
    html`<p>${
      enabled && configured
        ? 'Automatische KI-Vorbereitung aktiv'
        : 'KI-Zugang noch nicht aktiviert · Eingang und Warteschlange laufen weiter'
    }</p><p class="note">Letzter Lauf: ${when(lastRun.at)} · ${lastRun.message || 'Noch kein Lauf'}<br>Modell: ${
      model || 'nicht eingerichtet'
    } · höchstens ${maxDailyCalls} Analysen pro Tag</p>`,
  );
}
