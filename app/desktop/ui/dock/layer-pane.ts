// The place of the Second Layer: a frame with a page of its own. A newcomer finds the welcome here, unless the chat's
// own place has it.
import { html, type TemplateResult } from 'lit-html';
import { locale, t } from '../../../page/texts.ts';
import type { AppState } from '../../../shared/app-state.ts';
import type { PaneKind } from '../../../shared/workspace/workspace.ts';
import { isNewcomer } from '../pages/newcomer.ts';
import { welcome } from './welcome.ts';

/** The frame never moves within the window: it would load anew, and what was typed in it would be gone. */
export function layerPane(state: AppState, shown: readonly PaneKind[]): TemplateResult | '' {
  if (isNewcomer(state)) return shown.includes('websites') ? '' : welcome(state);
  return html`<iframe class="layer-frame" title=${t('Second Layer')} src="layer-embed.html?lang=${locale()}"
    sandbox="allow-scripts allow-same-origin allow-forms"></iframe>`;
}
