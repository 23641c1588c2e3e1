// Runs after a dialogue has closed. The browser gives the focus back to a field without its text cursor, as soon as the
// dialogue leaves the page as well: whoever typed on would type into nothing.
export function giveTextCursorBack(): void {
  const field = document.activeElement;
  if (!(field instanceof HTMLElement && field.matches('input, textarea'))) return;
  field.blur();
  field.focus({ preventScroll: true });
}
