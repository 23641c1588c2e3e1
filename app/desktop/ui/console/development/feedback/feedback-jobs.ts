// What users asked for: what became of it in the working state, and what the owner has to permit first.
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { type FeedbackJob, type FeedbackProposal, JOB_STATES } from '../../../../../shared/console/feedback-jobs.ts';
import type { ReviewWorkspace } from '../../../../../shared/console/review-workspace.ts';
import { categoryName } from '../../../../../shared/support/feedback.ts';
import { note } from '../../blocks/note.ts';
import { panel } from '../../blocks/panel.ts';
import { shortId } from '../../blocks/signs.ts';
import type { DevelopmentPage } from '../ground/controls.ts';
import { previewAddress, tabLink, when } from '../ground/links.ts';

export const titleOf = ({ title, category }: FeedbackJob): string =>
  title || categoryName(category ?? '') || 'Feedback';

const HOW = {
  automatic: '✓ Automatisch aufgrund von Feedback umgesetzt',
  'owner-approved': '✓ Nach Umsetzungserlaubnis umgesetzt',
} as const;

/** Whether an item of the working state comes from this request; an item may come from several. */
const names = (workspace: ReviewWorkspace, { ticket }: FeedbackJob): boolean =>
  workspace.release.areas.some(({ items }) => items.some((item) => item.ticket?.split(' · ').includes(ticket)));

function implementedJob(job: FeedbackJob, workspace: ReviewWorkspace): TemplateResult {
  const { implementedAt, updatedAt, revision, appliedOperations = [] } = job;
  const place = names(workspace, job)
    ? 'im aktuellen Arbeitsstand enthalten'
    : 'separate frühere Vorschau; nicht als aktuelle Änderung belegt';
  return html`<div class="proposal">${note(`Umgesetzt: ${when(implementedAt ?? updatedAt)} · ${revision} · ${place}`)}${appliedOperations.map(
    ({ file, selector, property, before, after }) =>
      html`<p>${file} · ${selector} · ${property}</p><code class="raw">${before} → ${after}</code>`,
  )}</div>`;
}

const diffOf = (text: string) =>
  html`<pre class="raw">${text.split('\n').map((line) => html`<span class=${/^[-−]/.test(line) ? 'old' : nothing}>${line}\n</span>`)}</pre>`;

function variant(job: FeedbackJob, proposal: FeedbackProposal, page: DevelopmentPage): TemplateResult {
  const { id, title, description, diff } = proposal;
  const permit = page.act(() =>
    page.confirm(
      { action: 'feedback-approve', id: job.ticket, proposal: id },
      'Vorgeschlagene Variante nur im Arbeitsstand umsetzen. Keine Veröffentlichung.',
      `${titleOf(job)} · ${title}`,
    ),
  );
  return html`<section class="proposal"><h4>${title}</h4><p>${description}</p>${diff ? diffOf(diff) : nothing}${
    job.state === 'needs-approval'
      ? html`<button type="button" class="btn soft small" @click=${permit}>Diese Variante zur Umsetzung erlauben</button>`
      : nothing
  }</section>`;
}

function card(job: FeedbackJob, workspace: ReviewWorkspace, page: DevelopmentPage): TemplateResult {
  const { ticket, state, level, updatedAt, summary, body, reason, proposals, revision, implementationMode } = job;
  const first = revision
    ? ((implementationMode && HOW[implementationMode]) ??
      '✓ In Vorschau umgesetzt · ältere Herkunft ohne Automatiknachweis')
    : 'Noch nicht umgesetzt · Vorschlag / Warteschlange';
  const putOff = page.act(() =>
    page.confirm(
      { action: 'feedback-reject', id: ticket },
      'Vorgang zurückstellen. Bereits vorbereitete Arbeitsstände bleiben in der Änderungshistorie.',
      titleOf(job),
    ),
  );
  const health = revision ? 'ok' : state === 'needs-approval' ? 'attention' : nothing;
  return html`<article class="job" data-health=${health}><div class="request"><p class="first">${first}</p><h3>${titleOf(job)}</h3>
      ${note(html`Vorgang ${shortId(ticket)} · ${when(updatedAt)}`)}<p>${summary || body}</p>${reason ? note(reason) : nothing}
      <div class="acts">${revision ? tabLink(previewAddress({ id: revision }, 'index.html'), 'Korrektur in Vorschau ansehen') : nothing}
        <button type="button" class="btn quiet small" @click=${putOff}>Vorgang zurückstellen</button></div></div>
    <span class="level">Stufe ${level} · ${JOB_STATES[state] ?? state}</span>
    <div class="proposals">${revision ? implementedJob(job, workspace) : nothing}${repeat(
      proposals,
      ({ id }) => id,
      (proposal) => variant(job, proposal, page),
    )}</div></article>`;
}

export const feedbackJobs = (workspace: ReviewWorkspace, page: DevelopmentPage): TemplateResult | typeof nothing =>
  workspace.feedback.length > 0
    ? panel(
        { title: 'Offene Feedbackvorgänge' },
        note(
          'Stufe 0–4: begrenzte, geprüfte Korrekturen im Arbeitsstand. Ab Stufe 5: Umsetzung erst nach deiner Erlaubnis.',
        ),
        html`<div class="rows">${repeat(
          workspace.feedback,
          ({ ticket }) => ticket,
          (job) => card(job, workspace, page),
        )}</div>`,
      )
    : nothing;
