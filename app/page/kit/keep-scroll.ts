// Keeps the scroll position while news come: they never move the line that somebody reads, what comes above it scrolls
// away upwards.
//   keepScroll(board.querySelectorAll('.inside'), () => redraw())
// Rows that a link can point to are the lines; the last argument names others.

import { boxOf } from './lengths.ts';

interface Line {
  readonly row: Element;
  readonly top: number;
}

function linesIn(scroller: Element, rows: string): Line[] {
  const { top, bottom } = boxOf(scroller);
  const lines: Line[] = [];
  for (const row of scroller.querySelectorAll(rows)) {
    // A conversation inside keeps its own position.
    if (row.closest('[role="log"]')) continue;
    const place = boxOf(row);
    if (place.height && place.bottom > top && place.top < bottom) lines.push({ row, top: place.top });
  }
  return lines;
}

export function keepScroll(scrollers: Iterable<Element>, draw: () => void, rows = '[data-share-id]'): void {
  const held = [...scrollers].map((scroller) => ({ scroller, lines: linesIn(scroller, rows) }));
  draw();
  for (const { scroller, lines } of held) {
    // The first line may just have been deleted.
    const line = lines.find(({ row }) => row.isConnected);
    const moved = line ? boxOf(line.row).top - line.top : 0;
    // Any new position would end a scroll that is under way.
    if (moved) scroller.scrollTop += moved;
  }
}
