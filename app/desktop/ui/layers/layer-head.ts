// The head of a Second Layer: the page that it belongs to, and who reads.

import { html, type TemplateResult } from 'lit-html';
import { icon } from '../../../page/kit/icon.ts';
import { wordsOf } from '../../../page/kit/label.ts';
import { bareAddress, mark, placed } from '../../../page/kit/place.ts';
import { toast } from '../../../page/kit/toast.ts';
import { t, tAny } from '../../../page/texts.ts';
import { format } from '../../../shared/addresses/site-presentation.ts';
import type { AppState } from '../../../shared/app-state.ts';
import type { OpenedLayer } from '../../../shared/layers/layer-actions.ts';
import { requestOrTell } from '../ground/request-or-tell.ts';
import { star } from '../pages/favourite-star.ts';
import { ratingOf } from '../ratings/rating.ts';
import { sharePublicly } from '../sharing/public-link.ts';

export const nameOf = ({ layer }: OpenedLayer): string => format(layer.url, layer.title).name;
export const isProtected = ({ layer }: OpenedLayer): boolean => format(layer.url, layer.title).restricted;

const share = (id: string) =>
  sharePublicly('layer', id).catch(({ message }: Error) => toast(tAny(message), { tone: 'bad' }));

/** `write` begins a post about the page. While its layer is being opened, only the page is known. */
export function layerHead({ layer, stars }: OpenedLayer, write?: () => unknown): TemplateResult {
  const { name, fullAddress, restricted } = format(layer.url, layer.title);
  const host = URL.parse(layer.url)?.hostname ?? '';
  const rated = { kind: 'website', target: layer.id, title: name } as const;
  const isBare = restricted || !layer.id;
  const toChat = wordsOf(t('▱ Hier zum Webseiten-Chat'));
  return html`<header class="layer-head placed" ${placed(host)}>
    ${restricted ? html`<span class="mark l off" aria-hidden="true">${icon('lock', 's')}</span>` : mark(host, 'l here')}
    <h1 class="cut" dir="auto" title=${t('Unabhängige Community von Tivora. Gehört nicht zur Originalwebseite.')}>${name}</h1>
    <div class="sub">
      <button type="button" class="link addr cut" title=${fullAddress} aria-label=${fullAddress}
        ?disabled=${restricted || !fullAddress} @click=${() => requestOrTell('open-share-service', fullAddress)}>${bareAddress(fullAddress)}</button>
      ${isBare ? '' : ratingOf(rated, stars)}
    </div>
    ${isBare ? '' : ratingOf(rated, stars, 'criteria')}
    ${
      isBare
        ? ''
        : html`<div class="do" data-stop="row">
            <button type="button" class="btn main small" ?disabled=${!write} @click=${write}
              ><span class="long">${t('Beitrag zu dieser Seite schreiben')}</span><span class="short">${t('Beitrag schreiben')}</span><span class="least">${t('Schreiben')}</span></button>
            <span class="grow"></span>
            <button type="button" class="btn icon" title=${toChat} aria-label=${toChat}
              @click=${() => requestOrTell('switch-surface', { to: 'websites', scope: 'site' })}>${icon('chat')}</button>
            <button type="button" class="btn icon" title=${t('Second Layer teilen')} aria-label=${t('Second Layer teilen')}
              @click=${() => share(layer.id)}>${icon('share')}</button>
            ${star('layer', layer.url, layer.title, { bare: true })}
          </div>`
    }
  </header>`;
}

/** Why somebody can read here, and not write. */
export function readingNote({ account, anonymous }: AppState): TemplateResult {
  const hidden = html`<div class="reading"><p>${t('Anonymer Lesemodus · deine Anwesenheit bleibt verborgen. Öffentliche Beiträge, Bewertungen und Nachrichten sind pausiert.')}</p></div>`;
  const guest = html`<div class="reading">
    <p>${t('Du liest als Gast. Zum Veröffentlichen und Kommentieren brauchst du ein Konto.')}</p>
    <button type="button" class="btn line small wraps" @click=${() => requestOrTell('open-account', undefined)}>${t('Anmelden / Konto erstellen')}</button>
  </div>`;
  return html`${anonymous ? hidden : ''}${account ? '' : guest}`;
}
