// Changes of an area that are ticked by themselves, also in states to come, until the owner switches it off.
import { html, nothing, type TemplateResult } from 'lit-html';
import type { ReleaseArea, ReviewWorkspace } from '../../../../../shared/console/review-workspace.ts';
import { folded } from '../../blocks/folded.ts';
import type { DevelopmentPage } from '../ground/controls.ts';
import { publishedWorkspace } from '../ground/publication-rules.ts';
import { areaLabel } from './areas.ts';

export function automation(
  area: ReleaseArea,
  { working, release }: ReviewWorkspace,
  page: DevelopmentPage,
  label = 'Automatische Bereichsfreigabe',
): TemplateResult {
  const name = areaLabel(area);
  const enabled = !area.automatic;
  const text = enabled
    ? `Änderungen in ${name} auch bei künftigen Arbeitsständen automatisch abhaken. Prüfungen bleiben zwingend. Sobald alle GEÄNDERTEN Bereiche automatisch sind, wird gemeinsam ohne weiteren Klick veröffentlicht – auch direkt nach dieser Bestätigung. Unveränderte Bereiche mit ausgeschalteter Automatik blockieren nicht.`
    : `Automatische Freigabe für ${name} ausschalten. Manuelle Häkchen bleiben erhalten.`;
  const ask = async () => {
    if (!working) return;
    const { id, digest } = working;
    const { approvalRevision = '' } = release;
    await page.confirm({ action: 'approval-policy', id, digest, area: area.id, enabled, approvalRevision }, text);
  };
  return html`<div class="auto"><span>${label}</span><button type="button" class="switch" role="switch"
    aria-checked=${area.automatic} aria-label=${`Automatische Bereichsfreigabe · ${name}`} ?disabled=${Boolean(page.newest.transaction.txid)}
    @click=${ask}></button></div>`;
}

/**
 * The switches of all areas once everything is published: there are no cards then, and the next state would go out
 * before anybody could switch it off.
 */
export const automations = (workspace: ReviewWorkspace, page: DevelopmentPage): TemplateResult | typeof nothing =>
  publishedWorkspace(workspace) && workspace.release.areas.some(({ automatic }) => automatic)
    ? folded({ key: 'automations', title: 'Automatische Bereichsfreigabe' }, () =>
        workspace.release.areas.map((area) => automation(area, workspace, page, areaLabel(area))),
      )
    : nothing;
