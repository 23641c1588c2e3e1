// The board's scroll position and order: it stands there again when its reader comes back from a post.

import type { Page } from '../../../page/kit/paged-list.ts';
import type { LayerContent, LayerModule } from '../../../shared/layers/layer-contents.ts';

export type Sort = 'new' | 'activity';

export interface BoardScroll {
  readonly lists: Map<LayerModule, { readonly sort: Sort; readonly page?: Page<LayerContent> }>;
  /** The post from which the reader comes back. */
  item?: string | undefined;
}

/** Forgets a post that won't be there any more when the reader comes back. */
export function forget(scroll: BoardScroll, id: string): void {
  scroll.item = undefined;
  for (const [module, { sort, page }] of scroll.lists) {
    const items = page?.items.filter((item) => item.id !== id);
    if (page && items) scroll.lists.set(module, { sort, page: { ...page, items } });
  }
}

/** Anyone who comes back from what they have just published finds it on the board. */
export function beginWith(scroll: BoardScroll, module: LayerModule, id: string): void {
  scroll.item = id;
  scroll.lists.set(module, { sort: scroll.lists.get(module)?.sort ?? 'new' });
}
