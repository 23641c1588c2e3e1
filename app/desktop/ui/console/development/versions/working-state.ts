// The head of the page: which state is the next one, what it brings, and which versions it makes.
import { html, nothing, type TemplateResult } from 'lit-html';
import type { ReviewWorkspace } from '../../../../../shared/console/review-workspace.ts';
import type { DevelopmentPage } from '../ground/controls.ts';
import { when } from '../ground/links.ts';
import { productVersions } from './product-versions.ts';
import { versionOverview } from './version-overview.ts';

export function workingState(
  { working, release, versionHistory }: ReviewWorkspace,
  { pending }: DevelopmentPage,
): TemplateResult {
  const { nextVersions, preparation } = release;
  const heading = working
    ? `Arbeitsstand ${nextVersions?.website?.label || working.version} · ${working.designVersion}`
    : 'Arbeitsstand wird vorbereitet';
  const line = working
    ? `PC-Kern ${nextVersions?.windows?.label || working.technicalVersion} · ${working.id} · vorbereitet ${when(working.createdAt)}`
    : 'Die Vorschau erscheint hier nach dem geprüften Upload.';
  const { state, version, message, at } = preparation ?? {};
  const next = [version, message, at && when(at)].filter(Boolean).join(' · ');
  return html`<section class="panel work" data-detail-title=${heading}><div class="body">
    <span class="eyebrow">Entwicklung &amp; Vorschau · Gemeinsame Veröffentlichung</span><h2>${heading}</h2><p class="note">${line}</p>
    ${working ? versionOverview(working, release, versionHistory, pending?.workingId === working.id ? pending : undefined) : nothing}
    ${productVersions(release)}
    ${state && state !== 'ready' ? html`<p class="note coming">In Vorbereitung: ${next}</p>` : nothing}</div></section>`;
}
