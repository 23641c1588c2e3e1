/**
 * Runs once for each page. Browsers undo through all its fields, one after another: whoever goes back too far in one
 * finds the cursor in another, and writes on to other people there.
 */
export function keepUndoInField(): void {
  const keep = (event: InputEvent) => {
    if (event.inputType.startsWith('history') && event.target !== document.activeElement) event.preventDefault();
  };
  document.addEventListener('beforeinput', keep, true);
}
