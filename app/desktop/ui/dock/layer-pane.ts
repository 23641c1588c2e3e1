// The place of the Second Layer: it names its page. A newcomer finds the welcome here,
// unless the chat's own place has it.
import { html, type TemplateResult } from 'lit-html';
import { home } from '../../../shared/addresses/home.ts';
import { format } from '../../../shared/addresses/site-presentation.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { bareAddress, mark, placed } from '../../../shared/page/kit/place.ts';
import type { PaneKind } from '../../../shared/workspace/workspace.ts';
import { welcome } from '../main/welcome.ts';
import { nextConversation } from './free-place.ts';

const pageOf = ({ workspace }: AppState) => {
  const { page, url = page?.url, title = page?.title } = workspace.layerTarget ?? {};
  return { url, title };
};

/** Nobody has chosen a page yet. */
export function isNewcomer(state: AppState): boolean {
  const { url } = pageOf(state);
  return state.rooms.length === 0 && (url === undefined || url === home.url);
}

export function layerPane(
  state: AppState,
  shown: readonly PaneKind[],
  instead: (kind: PaneKind) => void,
): TemplateResult {
  if (isNewcomer(state) && !shown.includes('websites')) return welcome(state.paused);
  const { url, title } = pageOf(state);
  const { name, fullAddress } = format(url, title);
  const host = URL.parse(url ?? '')?.hostname ?? '';
  return html`<header class="layer-head placed" ${placed(host)}>
      ${mark(host, 'l here')}
      <h1 class="cut">${name}</h1>
      <div class="sub"><span class="addr cut" title=${fullAddress}>${bareAddress(fullAddress)}</span></div>
    </header>
    <div class="empty start workspace-placeholder">${nextConversation(['layer', ...shown], instead)}</div>`;
}
