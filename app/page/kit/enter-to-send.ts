/** Enter sends the form; with Shift, or while an input method composes, it belongs to the text. */
export function enterToSend(event: KeyboardEvent): void {
  if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
  event.preventDefault();
  (event.target as HTMLTextAreaElement).form?.requestSubmit();
}
