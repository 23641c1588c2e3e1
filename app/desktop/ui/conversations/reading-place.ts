// Who reads on where another page joins what they read: their line stays where it is.
import { boxOf } from '../../../shared/page/kit/lengths.ts';

export interface ReadingPlace {
  /** Before the list is drawn anew. */
  note(): void;
  /** Afterwards. */
  keep(): void;
}

export function createReadingPlace(listId: string): ReadingPlace {
  let line: { readonly id: string; readonly top: number } | undefined;
  return {
    note() {
      const list = document.getElementById(listId);
      const edge = list ? boxOf(list).top : 0;
      for (const row of list?.querySelectorAll<HTMLElement>('[data-share-id]') ?? []) {
        const { top } = boxOf(row);
        if (top < edge) continue;
        line = { id: row.dataset.shareId ?? '', top };
        return;
      }
    },
    keep() {
      const list = document.getElementById(listId);
      const row = line && list?.querySelector(`[data-share-id="${line.id}"]`);
      if (line && list && row) list.scrollTop += boxOf(row).top - line.top;
      line = undefined;
    },
  };
}
