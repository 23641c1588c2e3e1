// Who reads on where another page joins what they read: their line stays where it is.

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
      const edge = list?.getBoundingClientRect().top ?? 0;
      for (const row of list?.querySelectorAll<HTMLElement>('[data-share-id]') ?? []) {
        const { top } = row.getBoundingClientRect();
        if (top < edge) continue;
        line = { id: row.dataset.shareId ?? '', top };
        return;
      }
    },
    keep() {
      const list = document.getElementById(listId);
      const row = line && list?.querySelector(`[data-share-id="${line.id}"]`);
      if (line && list && row) list.scrollTop += row.getBoundingClientRect().top - line.top;
      line = undefined;
    },
  };
}
