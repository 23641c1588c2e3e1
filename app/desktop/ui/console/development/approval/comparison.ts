// What the working state changes against what is public, and the owner's yes to it: by group, area or item.
import { html, nothing, type TemplateResult } from 'lit-html';
import { counted } from '../../../../../shared/console/formats.ts';
import type { ReviewGroup, ReviewWorkspace } from '../../../../../shared/console/review-workspace.ts';
import { panel } from '../../blocks/panel.ts';
import type { DevelopmentPage } from '../ground/controls.ts';
import { isExactly } from '../ground/publication-rules.ts';
import { check } from './approval.ts';
import { areaCard } from './area-card.ts';
import { areaLayout } from './areas.ts';

const GROUPS = {
  design: { heading: 'Design prüfen', name: 'Design' },
  product: { heading: 'Funktionen & Technik prüfen', name: 'Funktionen & Technik' },
} as const satisfies Readonly<Record<ReviewGroup, object>>;

function statusOf(approved: boolean, all: number, open: number): string {
  if (all === 0) return 'Keine Änderungen in dieser Gruppe. Kein Freigabehäkchen nötig.';
  if (approved) {
    return `Gesamte Gruppe für diesen exakten Arbeitsstand freigegeben. Entfernen nimmt ${all === 1 ? 'das' : `alle ${all}`} Prüfhäkchen dieser Gruppe zurück.`;
  }
  return open > 0
    ? `${open} von ${counted(all, 'Änderungspunkt', 'Änderungspunkten')} noch freizugeben. Die gesamte Gruppe kann erneut gemeinsam freigegeben werden.`
    : 'Alle Einzelpunkte sind freigegeben. Für diese neue oder geänderte Gruppe fehlt die gemeinsame Bestätigung.';
}

function groupApproval(group: ReviewGroup, workspace: ReviewWorkspace, page: DevelopmentPage): TemplateResult {
  const { heading, name } = GROUPS[group];
  const { newest } = page;
  const recordIn = ({ release }: ReviewWorkspace) => release.groups?.find(({ id }) => id === group);
  const items = workspace.release.areas.filter((area) => area.group === group).flatMap((area) => area.items);
  const open = items.filter(({ approved }) => !approved).length;
  const isExact = isExactly(newest.working, workspace.working);
  const isEmpty = newest === workspace ? items.length === 0 : !recordIn(newest)?.items;
  const tick = check(workspace, page, {
    label: 'Gesamte Gruppe freigeben',
    name: `${name} · gesamte Gruppe freigeben`,
    ticked: isExact && recordIn(newest)?.approved === true,
    disabled: !isExact || isEmpty || Boolean(newest.transaction.txid),
    area: `group:${group}`,
    item: null,
  });
  return html`<section class="group"><h3>${heading}</h3>${tick}
    <p class="note">${statusOf(recordIn(workspace)?.approved === true, items.length, open)}</p>
    <p class="sr">Die automatische Bereichsfreigabe bleibt bei jeder Gruppen-, Kachel- und Einzelentscheidung unverändert. Neue Änderungen entfernen das Gruppenhäkchen.</p></section>`;
}

export function comparison(workspace: ReviewWorkspace, page: DevelopmentPage): unknown {
  const { working, release } = workspace;
  if (!working) return nothing;
  const { published, nextVersions, changed = 0, alreadyPublished } = release;
  const publishedLabel = published.versions?.website?.label || 'veröffentlichter Stand';
  const nextLabel = nextVersions?.website?.label || working.version;
  const words = alreadyPublished
    ? 'Keine neuen Änderungen. Die abgeschlossene Veröffentlichung bleibt im Protokoll erhalten.'
    : 'Die Liste enthält alle noch unveröffentlichten Änderungen gegenüber der aktuellen öffentlichen Basis.';
  return panel(
    { title: 'Was ändert sich gegenüber der veröffentlichten Version?' },
    html`<p class="note">Vergleich: ${publishedLabel} → ${nextLabel} · ${counted(changed, 'Änderungspunkt', 'Änderungspunkte')}. ${words}</p>
      <div class="pairs"><div class="choices" role="group" aria-label="Gruppenfreigaben">${groupApproval('design', workspace, page)}${groupApproval('product', workspace, page)}</div>
      ${areaLayout(release.areas, (area) => areaCard(area, workspace, page))}</div>`,
  );
}
