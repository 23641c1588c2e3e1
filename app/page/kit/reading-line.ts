// Anyone who reads further up in a list of messages stays at their line when the pane changes its width: each line then
// breaks elsewhere. The browser keeps the place through everything else.
//   const reading = createReadingLine(signal);
//   reading.follow(list)      after drawing: its element may be a new one
import { boxOf } from './lengths.ts';

/** A row that is nearly gone isn't read any more. */
const HIDDEN = 20;

export interface ReadingLine {
  follow(list: HTMLElement): void;
}

export function createReadingLine(signal?: AbortSignal): ReadingLine {
  let list: HTMLElement | undefined;
  let width = 0;
  let line: { readonly row: Element; readonly top: number } | undefined;
  const below = (row: Element, edge: Element) => boxOf(row).top - boxOf(edge).top;

  function note(): void {
    // Another width has moved everything already.
    if (!list || list.clientWidth !== width) return;
    const edge = boxOf(list).top + HIDDEN;
    const rows = list.scrollTop < 0 ? [...list.querySelectorAll('.msg')] : [];
    const row = rows.find((each) => boxOf(each).bottom > edge);
    line = row && { row, top: below(row, list) };
  }
  const observer = new ResizeObserver(() => {
    if (!list || list.clientWidth === width) return;
    width = list.clientWidth;
    if (width && line?.row.isConnected) list.scrollTop += below(line.row, list) - line.top;
  });
  signal?.addEventListener('abort', () => observer.disconnect(), { once: true });

  return {
    follow(next) {
      if (next === list) return;
      observer.disconnect();
      list?.removeEventListener('scrollend', note);
      [list, width, line] = [next, next.clientWidth, undefined];
      list.addEventListener('scrollend', note, { passive: true });
      observer.observe(list);
    },
  };
}
