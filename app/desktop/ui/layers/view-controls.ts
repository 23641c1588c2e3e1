// At the end of a Second Layer's ways: one part of the board alone, or all as they were arranged.
import { html, nothing, type TemplateResult } from 'lit-html';
import { live as current } from 'lit-html/directives/live.js';
import { icon } from '../../../page/kit/icon.ts';
import { openSelect } from '../../../page/kit/open-select.ts';
import { t, tAny } from '../../../page/texts.ts';
import type { LayerLayout, LayerModule } from '../../../shared/layers/layer-contents.ts';
import type { Change } from './arrangement.ts';
import { MODULE_NAMES } from './modules.ts';

export function viewControls(
  layout: LayerLayout,
  arrange: (to: Change) => unknown,
  toBoard: () => unknown,
): TemplateResult {
  const { order, focus = '' } = layout;
  const on = (module: LayerModule | '') => arrange((now) => ({ ...now, focus: module }));
  const choose = ({ target }: Event) => on((target as HTMLSelectElement).value as LayerModule);
  const only = (module: LayerModule) =>
    html`<option value=${module} .selected=${current(module === focus)}>${t('Nur {module}', { module: tAny(MODULE_NAMES[module]) })}</option>`;
  const saved = t('Zur gespeicherten Kachelansicht zurückkehren');
  return html`<label class="pick view-pick" title=${t('Kachelansicht')}><span class="t">${t('Anzeigen')}</span>${icon('view')}
      <select aria-label=${t('Kachelansicht')} @keydown=${openSelect} @change=${choose}>
        <option value="" .selected=${current(!focus)}>${t('Meine Kachelansicht')}</option>${order.map(only)}
      </select>${icon('open', 's')}</label>
    <button type="button" class="std" title=${saved} @click=${toBoard}>${icon('reset', 's')}<span class="t">${t('Standard')}</span></button>
    ${focus ? html`<button type="button" class="own-view" @click=${() => on('')}>${t('Zurück zu meiner Ansicht')}</button>` : nothing}`;
}
