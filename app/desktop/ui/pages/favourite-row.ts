import { html, type TemplateResult } from 'lit-html';
import type { Favourite } from '../../../shared/addresses/home.ts';
import { icon } from '../../../shared/page/kit/icon.ts';
import { bareAddress, mark, placed } from '../../../shared/page/kit/place.ts';
import { t } from '../i18n/runtime.ts';
import { displayOf, pathBelow } from './list-model.ts';
import { ask } from './list-request.ts';
import type { Rows } from './tab-row.ts';

function kindOf({ kind }: Favourite): string {
  if (kind === 'layer') return t('Second Layer');
  if (kind === 'page') return t('Unterseiten-Chat');
  return kind === 'site' ? t('Gesamtchat') : '';
}

export function favouriteRow(favourite: Favourite, { state, panes, chosen }: Rows): TemplateResult {
  const display = displayOf(favourite);
  const { name, address, fullAddress } = display;
  const path = pathBelow(display);
  const { url = '', title = '', id } = favourite;
  const host = URL.parse(url)?.hostname ?? '';
  const here = state.rooms.some((room) => room.id === state.selectedPage && room.url === url);
  const scope = favourite.kind === 'site' ? { scope: 'site' } : {};
  const open = async () => void ((await ask('open-page', { url, title, ...scope })) && chosen());
  const remove = async (event: Event) => {
    const button = event.currentTarget as HTMLButtonElement;
    button.disabled = true;
    await ask('remove-favourite', id ?? '');
    button.disabled = false;
  };
  return html`<li class="room placed ${here ? 'here' : ''}" ${placed(host)} data-favourite=${id}>
    ${mark(host, here ? 'here' : '')}
    <button type="button" class="go" title=${fullAddress} @click=${open}>
      <span class="name cut" dir="auto">${name}</span><span class="line2"><span class="cut ${path ? 'path' : ''}">${path || bareAddress(address)}</span>${kindOf(favourite)}</span>
    </button>
    <span class="acts">
      ${panes.draw({ url, title, name, disabled: false })}
      <button type="button" class="btn icon small" title=${t('Favorit entfernen')} aria-label=${t('Favorit entfernen: {name}', { name })}
        @click=${remove}>${icon('close')}</button>
    </span>
  </li>`;
}
