// What a working state brings, at a glance: its changes, and what another script of the page has noted for later.
import { html, nothing, type TemplateResult } from 'lit-html';
import type { PendingChanges, VersionLedger } from '../../../../../shared/console/review-history.ts';
import type { ReviewRelease, WorkingState } from '../../../../../shared/console/review-workspace.ts';

interface Line {
  readonly title: string;
  readonly detail?: unknown;
}

/** Addresses of previews of the app with these corrections. A link to any other address isn't shown. */
const PREVIEW = /^\/app\/preview\/work-\d{4}-draft-[a-z0-9-]+\/app\/r\/\d+\.\d+\.\d+\/desktop\/ui\/index\.html$/;

function changesIn(working: WorkingState, release: ReviewRelease, ledger: VersionLedger | undefined): readonly Line[] {
  const entry = ledger?.releases.find(({ id, version }) => id === working.id && version === working.version);
  if (entry) return entry.changes.map(({ text, detail }) => ({ title: text, detail }));
  if (release.alreadyPublished) return [];
  return release.areas.flatMap(({ items }) => items.map(({ title, after }) => ({ title, detail: after })));
}

const list = (lines: readonly Line[]) =>
  html`<ul>${lines.map(({ title, detail }) => {
    const isMore = typeof detail === 'string' && detail.trim() !== '' && detail !== title;
    return html`<li><b>${title}</b>${isMore ? html`<span>${detail}</span>` : nothing}</li>`;
  })}</ul>`;

function pendingChanges({ kind, items, url }: PendingChanges): TemplateResult {
  const heading = kind === 'preliminary' ? 'Vorgemerkte Änderungen' : 'Vorgemerkte Feedbackkorrekturen';
  return html`<h3>${heading}</h3>${list(items)}${
    url && PREVIEW.test(url)
      ? html`<a class="btn line small" href=${url}>Korrekturen in der App-Vorschau ansehen</a>`
      : nothing
  }`;
}

export function versionOverview(
  working: WorkingState,
  release: ReviewRelease,
  ledger?: VersionLedger,
  pending?: PendingChanges,
): TemplateResult {
  const changes = changesIn(working, release, ledger);
  return html`<section class="changes"><h3>Änderungen im Überblick <small>In Version ${working.version}</small></h3>${
    changes.length > 0 ? list(changes) : html`<p class="note">Für diese Version sind keine Änderungen aufgeführt.</p>`
  }${pending?.items?.length ? pendingChanges(pending) : nothing}</section>`;
}
