// Where another page joins what somebody reads, their line stays where it is.
import { boxOf } from '../../../page/kit/lengths.ts';

export interface ReadingPlace {
  /** To be called before the list is drawn anew. */
  note(): void;
  /** To be called once the list is drawn anew. */
  keep(): void;
}

export function createReadingPlace(listId: string): ReadingPlace {
  // The lower edge counts, because the first message loses its heading when older ones come above it.
  let line: { readonly id: string; readonly bottom: number } | undefined;
  return {
    note() {
      const list = document.getElementById(listId);
      const edge = list ? boxOf(list).top : 0;
      for (const row of list?.querySelectorAll<HTMLElement>('[data-share-id]') ?? []) {
        const { top, bottom } = boxOf(row);
        if (top < edge) continue;
        line = { id: row.dataset.shareId ?? '', bottom };
        return;
      }
    },
    keep() {
      const list = document.getElementById(listId);
      const row = line && list?.querySelector(`[data-share-id="${line.id}"]`);
      if (line && list && row) list.scrollTop += boxOf(row).bottom - line.bottom;
      line = undefined;
    },
  };
}
