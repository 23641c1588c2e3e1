// News never move the line that somebody reads: what comes above it scrolls away upwards.
//   holdLine(board.querySelectorAll('.inside'), () => redraw())
// Marked rows (`data-share-id`) are the lines. Gives what scrolled at least one row away.

interface Line {
  readonly row: Element;
  readonly top: number;
}

function linesIn(scroller: Element): Line[] {
  const { top, bottom } = scroller.getBoundingClientRect();
  const lines: Line[] = [];
  for (const row of scroller.querySelectorAll('[data-share-id]')) {
    const place = row.getBoundingClientRect();
    if (place.height && place.bottom > top && place.top < bottom) lines.push({ row, top: place.top });
  }
  return lines;
}

export function holdLine(scrollers: Iterable<Element>, draw: () => void): void {
  const held = [...scrollers].map((scroller) => ({ scroller, lines: linesIn(scroller) }));
  draw();
  for (const { scroller, lines } of held) {
    // The first one may just have been deleted.
    const line = lines.find(({ row }) => row.isConnected);
    if (line) scroller.scrollTop += line.row.getBoundingClientRect().top - line.top;
  }
}
