// What was finished since the last publication, and whether the shown state has it.
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { DevelopmentLogEntry } from '../../../../../shared/console/review-history.ts';
import type { ReviewWorkspace, WorkingState } from '../../../../../shared/console/review-workspace.ts';
import { fold, panel } from '../../blocks/panel.ts';
import { areaLabel } from '../approval/areas.ts';
import { when } from '../ground/links.ts';

const SHOWN = 3;

function step(entry: DevelopmentLogEntry, working: WorkingState | undefined): TemplateResult {
  const { title, detail, at, area, candidate, digest, evidence } = entry;
  const isShown = candidate === working?.id && digest === working?.digest;
  const place = isShown
    ? 'Im oben angezeigten Vorschaupaket enthalten.'
    : 'Separate frühere Vorschau; nicht als aktuelle Änderung belegt.';
  return html`<li data-health="ok"><b>${title}</b><span>${detail}</span><small>${when(at)} · ${areaLabel({ id: area })}</small>
    <small>${place}${evidence ? ` Prüfung: ${evidence}` : nothing}</small></li>`;
}

export function workLog({ developmentLog, working }: ReviewWorkspace): TemplateResult {
  const items = developmentLog?.items ?? [];
  const steps = (some: readonly DevelopmentLogEntry[]) =>
    html`<ol class="worksteps">${repeat(
      some,
      ({ candidate, area, title, at }) => [candidate, area, title, at].join(' '),
      (entry) => step(entry, working),
    )}</ol>`;
  const more = items.slice(SHOWN);
  return panel(
    { title: 'Laufende Arbeit · fertiggestellte Änderungen' },
    html`<p class="note">Fertige Schritte erscheinen hier sofort nach der gesicherten Übertragung. Freigabehäkchen gelten ausschließlich für das vollständige, oben bezeichnete Vorschaupaket.</p>
      ${items.length > 0 ? steps(items.slice(0, SHOWN)) : html`<p>Noch keine weiteren Schritte zum angezeigten Arbeitsstand gemeldet.</p>`}
      ${more.length > 0 ? fold('work-log', `${more.length} weitere Arbeitsschritte anzeigen`, steps(more)) : nothing}`,
  );
}
