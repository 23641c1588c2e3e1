// One change of an area: how it was, how it is, how to see that, and which files it touches.
import { html, nothing, type TemplateResult } from 'lit-html';
import { icon } from '../../../../../page/kit/icon.ts';
import { counted } from '../../../../../shared/console/formats.ts';
import type { ReleaseArea, ReleaseItem, ReviewWorkspace } from '../../../../../shared/console/review-workspace.ts';
import { note } from '../../blocks/note.ts';
import { fold } from '../../blocks/panel.ts';
import type { DevelopmentPage } from '../ground/controls.ts';
import { when } from '../ground/links.ts';
import { check } from './approval.ts';

interface FileRow {
  readonly words: string;
  /** The file's checksums; empty where there was, or is, no such file. */
  readonly before: string;
  readonly after: string;
}

const fileList = (rows: readonly FileRow[]) =>
  html`<ul class="files">${rows.map(
    ({ words, before, after }) =>
      html`<li>${words}<code>${before || 'nicht vorhanden'} → ${after || 'entfernt'}</code></li>`,
  )}</ul>`;

function origin({ origin: from, implementedAt }: ReleaseItem): TemplateResult | typeof nothing {
  if (from === 'feedback-automatic') {
    return note(`Automatisch aufgrund von Feedback umgesetzt · ${when(implementedAt)}`);
  }
  return from ? note('Nach deiner Umsetzungserlaubnis aus Feedback erstellt') : nothing;
}

/** What became of the change since the owner's last tick. */
function reviewDelta({ id, approved, sinceApproval: since }: ReleaseItem, working: string | undefined): TemplateResult {
  if (!since) return note('Noch keine frühere manuelle Freigabe dieses Änderungspunkts gespeichert.');
  const { at, candidate, changed, delta, files, descriptionChanged, previousDescription, currentDescription } = since;
  const words = changed
    ? delta || 'Die unten aufgeführten Inhalte oder Prüfschritte wurden seit deiner Prüfung geändert.'
    : approved || candidate === working
      ? 'Dieser Punkt ist seitdem unverändert.'
      : 'Dieser Punkt ist inhaltlich unverändert. Der gesamte Arbeitsstand hat sich geändert; deshalb ist das Häkchen erneut erforderlich.';
  return html`<div class="since"><b>Seit deinem letzten Häkchen</b> <span>${when(at)} · ${candidate}</span><br>${words}${
    descriptionChanged ? html`<br>Damals: ${previousDescription}<br>Jetzt: ${currentDescription}` : nothing
  }</div>${fold(
    `since-${id}`,
    counted(files.length, 'seit der Prüfung geänderte Datei', 'seit der Prüfung geänderte Dateien'),
    fileList(files.map(({ kind, path, before, after }) => ({ words: `${kind} · ${path}`, before, after }))),
  )}`;
}

export function changeItem(
  workspace: ReviewWorkspace,
  page: DevelopmentPage,
  { id: area }: ReleaseArea,
  item: ReleaseItem,
): TemplateResult {
  const { id, title, approved, infrastructureFiles = [], sourceVersions, sourceChangeIds, ticket } = item;
  const files = Object.entries(item.files).map(([path, { before, after, size }]) => ({
    words: `${path} · ${before ? 'geändert' : 'neu'} · ${size.toLocaleString('de-DE')} Bytes`,
    before,
    after,
  }));
  return html`<details class="fold point ${approved ? 'approved' : ''}" data-item=${id} data-state-key=${`${area} ${id}`}>
    <summary>${icon('shut', 's')}<span><i>${approved ? '✓' : '○'}</i> ${title}</span></summary>
    <div class="evidence">
      ${check(workspace, page, { label: 'Diesen Änderungspunkt geprüft', name: `Diesen Änderungspunkt geprüft · ${title}`, ticked: approved, area, item: id })}
      <dl><dt>Bisher</dt><dd>${item.before}</dd><dt>Neu</dt><dd>${item.after}</dd><dt>So prüfst du es</dt><dd>${item.test}</dd></dl>
      ${sourceVersions?.length ? note(`Enthält Änderungen aus: ${sourceVersions.join(', ')}`) : nothing}
      ${sourceChangeIds?.length ? note(`Chronikpositionen: ${sourceChangeIds.join(' · ')}`) : nothing}
      ${origin(item)}${reviewDelta(item, workspace.working?.id)}${ticket ? note(`Feedback-Vorgang: ${ticket}`) : nothing}
      ${fold(`files-${area} ${id}`, `${counted(files.length, 'geänderte Datei', 'geänderte Dateien')} & Prüfsummen`, fileList(files))}
      ${
        infrastructureFiles.length > 0
          ? fold(
              `private-${area} ${id}`,
              `Getrennte private Infrastruktur · ${counted(infrastructureFiles.length, 'Datei', 'Dateien')}`,
              html`<ul class="files">${infrastructureFiles.map(({ path, sha256 }) => html`<li>${path}<code>${sha256}</code></li>`)}</ul>`,
            )
          : nothing
      }
    </div></details>`;
}
