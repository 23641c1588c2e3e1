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
