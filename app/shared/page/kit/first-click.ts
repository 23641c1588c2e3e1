/**
 * For the `click` event of what comes up, or moves, under a pointer that has just clicked: the second click of a
 * double click doesn't count there. `where` selects it within the element.
 */
export const firstClickOnly = (where: string) => ({
  capture: true,
  handleEvent(event: MouseEvent) {
    if (event.detail > 1 && (event.target as Element).closest(where)) event.stopPropagation();
  },
});

/**
 * For the moment in which something covers the page, or bares it again: the rest of a double click that did it neither
 * presses nor marks what is under the pointer now. Ends with the next press.
 */
export function dropSecondClick(): void {
  const over = new AbortController();
  const drop = (event: MouseEvent) => {
    if (event.detail > 1) {
      event.preventDefault();
      event.stopImmediatePropagation();
    } else if (event.type === 'mousedown') over.abort();
  };
  // Before the document hears of a click beside the dialogue.
  for (const type of ['mousedown', 'click'] as const) {
    window.addEventListener(type, drop, { capture: true, signal: over.signal });
  }
}
