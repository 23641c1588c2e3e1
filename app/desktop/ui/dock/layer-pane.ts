// The place of the Second Layer: it names its page. A newcomer finds the welcome here,
// unless the chat's own place has it.
import { html, type TemplateResult } from 'lit-html';
import { home } from '../../../shared/addresses/home.ts';
import { format } from '../../../shared/addresses/site-presentation.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { icon } from '../../../shared/page/kit/icon.ts';
import { bareAddress, mark, placed } from '../../../shared/page/kit/place.ts';
import { t } from '../i18n/runtime.ts';
import { welcome } from '../main/welcome.ts';

export function layerPane({ workspace, rooms, paused }: AppState, alone: boolean): TemplateResult {
  const { page, url = page?.url, title = page?.title } = workspace.layerTarget ?? {};
  if (alone && url === home.url && rooms.length === 0) return welcome(paused);
  const { name, fullAddress } = format(url, title);
  const host = URL.parse(url ?? '')?.hostname ?? '';
  return html`<header class="layer-head placed" ${placed(host)}>
      ${mark(host, 'l here')}
      <h1 class="cut">${name}</h1>
      <div class="sub"><span class="addr cut" title=${fullAddress}>${bareAddress(fullAddress)}</span></div>
    </header>
    <div class="empty start">${icon('layer')}<p>${t('Second Layer')}</p></div>`;
}
