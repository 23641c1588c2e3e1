/** Somebody presses a button that fills their field. What they had written there comes back with Ctrl+Z. */
export function replaceText(field: HTMLTextAreaElement, text: string): void {
  field.focus();
  field.select();
  // There is no other way into the browser's own memory of it.
  if (!document.execCommand('insertText', false, text)) field.value = text;
}

/**
 * Words come back to a field, or have left it, while somebody is writing there. They stand before all others: the cursor
 * stays in the word where it is, and not at the end, where browsers put it.
 */
export function putText(field: HTMLTextAreaElement, text: string): void {
  const { value, selectionStart, selectionEnd } = field;
  if (value === text) return;
  field.value = text;
  const moved = text.length - value.length;
  if (moved > 0 ? text.endsWith(value) : value.endsWith(text))
    field.setSelectionRange(Math.max(0, selectionStart + moved), Math.max(0, selectionEnd + moved));
}
