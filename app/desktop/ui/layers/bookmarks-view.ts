// What the reader has kept, in all Second Layers.
import { html } from 'lit-html';
import { createPagedList } from '../../../page/kit/paged-list.ts';
import { t } from '../../../page/texts.ts';
import type { LayerContent } from '../../../shared/layers/layer-contents.ts';
import { askServer } from '../ground/ask-server.ts';
import { backToBoard } from './back-to-board.ts';
import { foundRow, openElsewhere } from './found-rows.ts';
import type { View, ViewContext } from './views.ts';

export function openBookmarks({ layer: { layer }, signal, redraw, navigate }: ViewContext): View {
  const open = (item: LayerContent) =>
    item.layer === layer.id
      ? navigate('detail', { type: 'layer', id: layer.id, item: item.id })
      : void openElsewhere(item);
  const bookmarks = createPagedList<LayerContent>({
    load: (offset) => askServer('bookmarks', offset ? { offset } : {}),
    key: ({ id }) => id,
    row: (item) => foundRow(item, (found) => void open(found)),
    nothing: () => html`<p class="note">${t('Noch keine Inhalte.')}</p>`,
    redraw,
    signal,
  });
  queueMicrotask(bookmarks.reload);
  return {
    draw: () =>
      html`<section class="finding">${backToBoard({ navigate })}<h2>${t('Gespeicherte Inhalte')}</h2>${bookmarks.draw()}</section>`,
  };
}
