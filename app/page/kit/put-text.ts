/** Fills a field at the press of a button. What its writer had written there comes back with Ctrl+Z. */
export function replaceText(field: HTMLTextAreaElement, text: string): void {
  field.focus();
  field.select();
  // There is no other way into the browser's own memory of what it can undo.
  if (!document.execCommand('insertText', false, text)) field.value = text;
}

/**
 * While somebody composes a word, as in Chinese or Japanese, the field isn't touched: the input method would write the
 * word's beginning twice. So what stands before all else changes only afterwards.
 */
interface Composed {
  /** The words that still have to come in front. */
  readonly before: string;
  /** How many letters still have to go from the beginning. */
  readonly gone: number;
}
const UNCHANGED: Composed = { before: '', gone: 0 };
/** Has only fields in which somebody composes. */
const composedFields = new WeakMap<EventTarget, Composed>();

// Tests without a page load this as well.
globalThis.document?.addEventListener(
  'compositionstart',
  ({ target }) => target instanceof HTMLTextAreaElement && composedFields.set(target, UNCHANGED),
  true,
);
globalThis.document?.addEventListener(
  'compositionend',
  ({ target }) => {
    if (!(target instanceof HTMLTextAreaElement)) return;
    const text = textIn(target);
    composedFields.delete(target);
    putText(target, text);
  },
  true,
);

/** What stands in a field, or will as soon as its writer has composed their word. */
export function textIn(field: HTMLTextAreaElement): string {
  const { before, gone } = composedFields.get(field) ?? UNCHANGED;
  return before + field.value.slice(gone);
}

/** Ends at once, unless somebody composes a word in the field: then it waits for that. */
export async function composed(field: HTMLInputElement | HTMLTextAreaElement): Promise<void> {
  if (!composedFields.has(field)) return;
  // A field that goes from the page meanwhile only loses the focus.
  await new Promise((done) => {
    for (const end of ['compositionend', 'blur']) field.addEventListener(end, done, { once: true });
  });
}

/**
 * Words come back to a field, or have left it, while somebody is writing there. They stand before all others: the cursor
 * stays in the word where it is, and not at the end, where browsers put it.
 */
export function putText(field: HTMLTextAreaElement, text: string): void {
  if (textIn(field) === text) return;
  const { value, selectionStart, selectionEnd } = field;
  const moved = text.length - value.length;
  const isBefore = moved > 0 ? text.endsWith(value) : value.endsWith(text);
  if (isBefore && composedFields.has(field)) {
    composedFields.set(field, { before: text.slice(0, Math.max(0, moved)), gone: Math.max(0, -moved) });
    return;
  }
  field.value = text;
  if (isBefore) field.setSelectionRange(Math.max(0, selectionStart + moved), Math.max(0, selectionEnd + moved));
}
