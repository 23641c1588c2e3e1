/** How many frames it takes until rows that come into sight have their true height: before that, they guess it. */
const SETTLED = 3;

/** Scrolls to an item at once, however far away it is. */
export function jumpTo(item: Element, block: ScrollLogicalPosition): void {
  let frames = SETTLED;
  const scroll = () => {
    item.scrollIntoView({ block, behavior: 'instant' });
    if (frames-- > 0) requestAnimationFrame(scroll);
  };
  scroll();
}
