// One part of the board: what people published of one kind, page by page, in the order that the reader chose.
import { html, nothing, type TemplateResult } from 'lit-html';
import type { LayerContent, LayerModule } from '../../../shared/layers/layer-contents.ts';
import { icon } from '../../../shared/page/kit/icon.ts';
import { createPagedList } from '../../../shared/page/kit/paged-list.ts';
import { t, tAny } from '../i18n/runtime.ts';
import { askLayers } from './ask-layers.ts';
import { contentCard, galleryPiece } from './content-card.ts';
import { turnMark } from './marks.ts';
import { CONTENTS } from './modules.ts';
import { ratedAddress } from './rich-text.ts';
import type { Around } from './views.ts';

type Sort = 'new' | 'activity';

export interface Contents {
  /** Whether it has come, and whether there is anything: then it takes another room on the board. */
  readonly filled: boolean | undefined;
  /** So many came above what the reader has seen. */
  readonly news: number;
  draw(): TemplateResult;
  refresh(): Promise<boolean>;
  seen(): void;
}

export function createContents(module: LayerModule, around: Around, redraw: () => void): Contents {
  const kind = CONTENTS[module];
  if (!kind) throw new Error(`${module} lists nothing`);
  const { type, look } = kind;
  const { layer } = around.layer;
  let sort: Sort = 'new';
  let news = 0;
  let filled: boolean | undefined;

  const parts = {
    layer,
    open: ({ id }: LayerContent) => around.navigate('detail', { type: 'layer', id: layer.id, item: id }),
    async bookmark(item: LayerContent) {
      const actions = await turnMark(around, item, 'bookmark');
      if (actions) list.change({ ...item, actions });
    },
  };
  const row = look === 'gallery' ? galleryPiece : contentCard;
  const list = createPagedList<LayerContent>({
    load: (offset) => askLayers('list', { layer: layer.id, type, sort, offset }),
    key: ({ id }) => id,
    row: (item) => row(item, parts),
    nothing: () => html`<p class="note">${tAny(kind.nothing)}</p>`,
    waiting: () => t('Inhalte werden geladen …'),
    redraw,
    signal: around.signal,
  });
  // Whoever asks for it is drawing at this moment.
  queueMicrotask(list.reload);

  const choose = ({ target }: Event) => {
    sort = (target as HTMLSelectElement).value as Sort;
    news = 0;
    void list.reload();
  };
  const order = () => html`<div class="ctl"><span class="pick"><select aria-label=${t('Sortierung')} @change=${choose}>
      <option value="new" ?selected=${sort === 'new'}>${t('Neueste zuerst')}</option>
      <option value="activity" ?selected=${sort === 'activity'}>${t('Zuletzt aktiv')}</option>
    </select>${icon('open', 's')}</span></div>`;

  return {
    get filled() {
      if (list.loaded) filled = list.items.length > 0;
      return filled;
    },
    get news() {
      return news;
    },
    seen: () => (news = 0),
    async refresh() {
      const known = new Set(list.items.map(({ id }) => id));
      const done = await list.refresh();
      const before = list.items.findIndex(({ id }) => known.has(id));
      if (done && before > 0) {
        news += before;
        redraw();
      }
      return done;
    },
    draw() {
      const bare = list.loaded && !list.items.length;
      return html`${bare ? nothing : order()}${type === 'review' && !bare ? ratedAddress(layer.url) : nothing}
        <div class=${look}>${list.draw()}</div>`;
    },
  };
}
