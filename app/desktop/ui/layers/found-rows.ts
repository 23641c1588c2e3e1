// What was found or kept in Second Layers, as rows: where it stands, and how it begins.
import { html, nothing, type TemplateResult } from 'lit-html';
import { announceFound } from '../../../page/kit/announce.ts';
import { icon } from '../../../page/kit/icon.ts';
import type { PagedList } from '../../../page/kit/paged-list.ts';
import { timeTag } from '../../../page/kit/time.ts';
import { linkWithin } from '../../../shared/addresses/share-target.ts';
import type { SearchHit } from '../../../shared/layers/meeting-actions.ts';
import { requestOrTell } from '../ground/request-or-tell.ts';

const SIGNS = { post: 'posts', review: 'star', image: 'image', video: 'play' } as const;

export function foundRow(hit: SearchHit, open: (hit: SearchHit) => void): TemplateResult {
  const { layerTitle, title, body, type, comment, created } = hit;
  const words = body.replace(/\s+/g, ' ').trim();
  return html`<button type="button" class="found" @click=${() => open(hit)}>
    ${icon(comment ? 'chat' : SIGNS[type], 's')}
    <span class="where titled" dir="auto"><span>${layerTitle} · </span><b>${title}</b></span>${timeTag(created * 1000)}
    ${words && words !== title ? html`<span class="said" dir="auto">${words}</span>` : nothing}
  </button>`;
}

/** Tells whoever only hears the page that something has come. A failure speaks for itself. */
export function tellFound({ failed, shown }: PagedList<SearchHit>): void {
  if (!failed) announceFound(shown.items.length, shown.more);
}

/** Opens what was found in a tab of the main window, wherever it was asked for. */
export const openElsewhere = ({ id, layer, comment }: Pick<SearchHit, 'id' | 'layer' | 'comment'>): Promise<unknown> =>
  requestOrTell('open-link', linkWithin(layer, id, comment));
