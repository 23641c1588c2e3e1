const INPUT_METHOD = 229;
/** Safari ends a composition just before it tells of the key that has ended it; only its old number says so. */
const isComposing = (event: KeyboardEvent) => event.isComposing || event.keyCode === INPUT_METHOD;

/** Enter sends the form; with Shift, or while an input method composes, it belongs to the text. */
export function enterToSend(event: KeyboardEvent): void {
  if (event.key !== 'Enter' || event.shiftKey || isComposing(event)) return;
  event.preventDefault();
  // Held for long, it would send what has just come back to the field, and may be a password.
  if (!event.repeat) (event.target as HTMLTextAreaElement).form?.requestSubmit();
}

/** From a heading, Enter leads on to its text: the form would go out with the heading alone. */
export function enterGoesOn(event: KeyboardEvent): void {
  if (event.key !== 'Enter' || isComposing(event) || event.ctrlKey || event.metaKey) return;
  event.preventDefault();
  (event.target as HTMLInputElement).form?.querySelector('textarea')?.focus();
}

/** For a field to which others belong, such as who may read it: the form would go out with what was chosen so far. */
export function enterStays(event: KeyboardEvent): void {
  if (event.key === 'Enter') event.preventDefault();
}
