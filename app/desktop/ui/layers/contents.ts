// One part of the board: what people published of one kind, page by page, in the order that the reader chose.
import { html, nothing, type TemplateResult } from 'lit-html';
import { icon } from '../../../page/kit/icon.ts';
import { createPagedList } from '../../../page/kit/paged-list.ts';
import { t, tAny } from '../../../page/texts.ts';
import type { LayerContent, LayerModule } from '../../../shared/layers/layer-contents.ts';
import { askServer } from '../ground/ask-server.ts';
import { openRating } from '../ground/dialogues.ts';
import { appState } from '../ground/state.ts';
import { ratingNow, ratingOf } from '../ratings/rating.ts';
import { toggleBookmark } from '../writing/bookmarks.ts';
import { checkMedium, dropTarget } from '../writing/drop-media.ts';
import { ratedAddress } from '../writing/rich-text.ts';
import { openUpload } from '../writing/upload-dialog.ts';
import type { Sort } from './board-scroll.ts';
import { contentCard, galleryPiece } from './content-card.ts';
import { openEditor } from './editor.ts';
import { CONTENTS } from './modules.ts';
import type { ViewContext } from './views.ts';

export interface Contents {
  /** Whether the part holds anything, which decides its room on the board; undefined until it has come. */
  readonly filled: boolean | undefined;
  /** Turns true when what the part waited for is there: its tile is measured again. */
  readonly grown?: boolean;
  /** The part could not be loaded, and shows nothing. */
  readonly failed?: boolean;
  /** How much has come in above what the reader has seen. */
  readonly news: number;
  draw(): TemplateResult;
  /** Takes files that are dropped on this part of the board, to publish them there. */
  takesFiles(element?: Element): void;
  refresh(): Promise<boolean>;
  seen(): void;
  /** To be called after drawing. */
  settle?(): void;
}

export function createContents(module: LayerModule, context: ViewContext, redraw: () => void): Contents {
  const kind = CONTENTS[module];
  if (!kind) throw new Error(`${module} lists nothing`);
  const { type, look } = kind;
  const { layer } = context.layer;
  const { lists } = context.boardScroll;
  const { sort: chosen = 'new', page: before } = lists.get(module) ?? {};
  let sort: Sort = chosen;
  /** What came above while the reader was further down. Some of it may be gone again. */
  const newItems = new Set<string>();
  let filled: boolean | undefined;

  const parts = {
    layer,
    open({ id }: LayerContent) {
      context.boardScroll.item = id;
      void context.navigate('detail', { type: 'layer', id: layer.id, item: id });
    },
    async bookmark(item: LayerContent) {
      const actions = await toggleBookmark(context, item, 'bookmark');
      // Others may have written below the post meanwhile, so its newest state is the one to change.
      const now = list.shown.items.find(({ id }) => id === item.id);
      if (actions && now) list.change({ ...now, actions });
    },
    gone: (): unknown => list.refresh(),
    async remove({ id }: LayerContent) {
      await askServer('delete', { id });
      await list.refresh();
    },
  };
  const row = look === 'gallery' ? galleryPiece : contentCard;
  const list = createPagedList<LayerContent>({
    load: (offset) => askServer('list', { layer: layer.id, type, sort, offset }),
    key: ({ id }) => id,
    row: (item) => row(item, parts),
    nothing: () => html`<p class="note">${tAny(kind.nothing)}</p>`,
    waiting: () => t('Inhalte werden geladen …'),
    before,
    redraw,
    signal: context.signal,
  });
  // The list begins to load a moment later, because this runs in the middle of drawing.
  queueMicrotask(before ? list.refresh : list.reload);
  context.signal.addEventListener('abort', () =>
    lists.set(module, list.loaded ? { sort, page: list.shown } : { sort }),
  );

  const choose = ({ target }: Event) => {
    sort = (target as HTMLSelectElement).value as Sort;
    newItems.clear();
    void list.reload();
  };
  const order = () => html`<span class="pick"><select aria-label=${t('Sortierung')} @change=${choose}>
      <option value="new" ?selected=${sort === 'new'}>${t('Neueste zuerst')}</option>
      <option value="activity" ?selected=${sort === 'activity'}>${t('Zuletzt aktiv')}</option>
    </select>${icon('open', 's')}</span>`;

  async function upload(file?: File): Promise<boolean> {
    if (file) await checkMedium(file);
    // The reader may have turned to another page before the picture was there.
    if (context.signal.aborted) return false;
    const published = context.mayWrite() && (await openUpload({ layer: layer.id }, file));
    if (!published || context.signal.aborted) return false;
    context.say(t('Upload erfolgreich.'));
    await list.refresh();
    document.querySelector(`.board [data-share-id="${published.content}"]`)?.scrollIntoView({ block: 'center' });
    return true;
  }
  const isGallery = look === 'gallery';
  const write = () => {
    const rate = () => openRating({ kind: 'website', target: layer.id }, layer.title);
    const begin = () => (isGallery ? upload() : type === 'review' ? rate() : openEditor(context));
    return html`<button type="button" class="btn soft small wraps" ?disabled=${appState()?.anonymous} @click=${begin}>${tAny(
      kind.write,
    )}</button>`;
  };

  /** Whether the page has stars: many give some, and few write why. */
  const isRated = () => type === 'review' && Number(ratingNow(context.layer.stars)?.count) > 0;
  /** What the reviews are about, and what all who rated it think. */
  const page = { kind: 'website', target: layer.id, title: layer.title } as const;
  const rated = () => html`<div>${ratingOf(page, context.layer.stars)}</div>
    ${ratedAddress(layer.url)} ${ratingOf(page, context.layer.stars, 'criteria')}`;

  return {
    takesFiles(element) {
      if (element && isGallery) dropTarget(element as HTMLElement, upload, { signal: context.signal, all: true });
    },
    get filled() {
      if (list.loaded) filled = list.shown.items.length > 0 || isRated();
      return filled;
    },
    get failed() {
      return list.failed;
    },
    get news() {
      return newItems.size && list.shown.items.filter(({ id }) => newItems.has(id)).length;
    },
    seen: () => newItems.clear(),
    async refresh() {
      const known = new Set(list.shown.items.map(({ id }) => id));
      const done = await list.refresh();
      const fresh = list.shown.items.findIndex(({ id }) => known.has(id));
      if (done && fresh > 0) {
        for (const { id } of list.shown.items.slice(0, fresh)) newItems.add(id);
        redraw();
      }
      return done;
    },
    draw() {
      const bare = list.loaded && !list.shown.items.length;
      const showsRating = type === 'review' && (!bare || isRated());
      return html`<div class="ctl">${write()}${bare ? nothing : order()}</div>${showsRating ? rated() : nothing}
        <div class=${look}>${list.draw()}</div>`;
    },
  };
}
