// The areas of a working state: what they are called, and what stands beside what. A state may lack some of them, or
// bring others.
import { html, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type {
  ComponentChecks,
  ReleaseArea,
  ReviewRelease,
  ReviewWorkspace,
  WorkingState,
} from '../../../../../shared/console/review-workspace.ts';
import { wordFor } from '../../../../../shared/word-for.ts';
import { isExactly } from '../ground/publication-rules.ts';

const NAMES: Readonly<Record<string, string>> = {
  'design.website': 'Design · Website DE / EN / ES / FR',
  content: 'Website · Inhalte & Funktionen',
  'design.webapp': 'Design · Web-App',
  webapp: 'Web-App · Funktionen',
  'design.pcapp': 'Design · PC-App',
  pcapp: 'PC-App · Funktionen & Pakete',
  'design.controlroom': 'Design · Control Room',
  controlroom: 'Control Room · Funktionen',
  server: 'Servertechnik · technische Integration',
  plugin: 'Browser-Plugin',
  'published.baseline': 'Bereits veröffentlichte Chronik',
};
/** Areas that stand in two columns: design at the left, functions at the right. */
const PAIRS = [
  'design.website',
  'content',
  'design.webapp',
  'webapp',
  'design.pcapp',
  'pcapp',
  'design.controlroom',
  'controlroom',
] as const;
const FURTHER = ['server', 'plugin'] as const;
const PLACED: readonly string[] = [...PAIRS, ...FURTHER];

export function areaLabel({ id, label }: Pick<ReleaseArea, 'id'> & { readonly label?: unknown }): string {
  if (typeof label === 'string' && label.trim()) return label;
  return wordFor(NAMES, id);
}

export const absentAreaCard = (id: string): TemplateResult =>
  html`<article class="dev-card absent"><h4>${areaLabel({ id })}</h4><span>Kein gesonderter Prüfbereich</span><p class="sr"
    >Dieser Arbeitsstand führt hier keinen eigenen Prüfbereich. Die vorhandenen Änderungspunkte und ihre Zuordnung bleiben unverändert.</p></article>`;

export function areaLayout<Area extends Pick<ReleaseArea, 'id'>>(
  areas: readonly Area[],
  card: (area: Area) => unknown,
): TemplateResult {
  const placed = (ids: readonly string[]) =>
    repeat(
      ids,
      (id) => id,
      (id) => {
        const area = areas.find((each) => each.id === id);
        return area ? card(area) : absentAreaCard(id);
      },
    );
  const others = areas.filter(({ id }) => !PLACED.includes(id));
  return html`${placed(PAIRS)}<h3>Weitere Funktionen &amp; Technik</h3>${placed(FURTHER)}${
    others.length > 0 ? html`<div class="others">${repeat(others, ({ id }) => id, card)}</div>` : ''
  }`;
}

/** Whether the server has decided, for this very state, that a store's own review holds up nothing. */
export const separateStoreDelivery = (
  { storeReleasePolicy: policy }: ReviewRelease,
  working: WorkingState | undefined,
): boolean => policy?.valid === true && policy.externalReviewDeferred && isExactly(policy.candidate, working);

export const pluginChecks = ({ components }: Pick<ReviewWorkspace, 'components'>): ComponentChecks =>
  components.plugin?.checks ?? {};

/** Whether all is done but a store's look at the extension. */
export const waitsForStore = (area: ReleaseArea, workspace: ReviewWorkspace): boolean =>
  area.id === 'plugin' &&
  area.changed &&
  area.checksPassed &&
  pluginChecks(workspace).externalStoreReview === false &&
  separateStoreDelivery(workspace.release, workspace.working);

export const isReady = ({ changed, approved, checksPassed }: ReleaseArea): boolean =>
  !changed || (approved && checksPassed);
