// What a reader leaves behind on a page: open folds, half-typed words, the focus. Held in memory, put back once when the
// page is opened again. Only what was typed comes back: what others saved meanwhile is not overwritten. Never secrets,
// ticks or codes.
import { type Control, isTyped } from '../blocks/follow.ts';

export interface ViewUiState {
  readonly details: readonly { readonly key: string; readonly open: boolean }[];
  readonly controls: readonly {
    readonly key: string;
    readonly value: string;
    readonly tag: string;
    readonly type: string;
  }[];
  readonly focus: Focus | null;
}

interface Focus {
  readonly index: number;
  readonly tag: string;
  readonly id: string;
  readonly label: string;
  /** The words on a button or a fold. */
  readonly text: string;
  readonly start: number | null;
  readonly end: number | null;
}

const FOCUSABLE = 'input, textarea, select, button, summary, a[href]';
const NEVER = ['password', 'hidden', 'checkbox', 'radio', 'file', 'submit', 'button'];
const SECRET = /password|token|secret|one.?time|auth.*code/i;
const TEXT_LENGTH = 180;

function identity(element: Element): string {
  const { stateKey, kind } = (element as HTMLElement).dataset;
  const text = () => element.querySelector('summary')?.textContent || element.textContent.slice(0, TEXT_LENGTH);
  return stateKey || element.id || kind || element.ariaLabel || element.getAttribute('name') || text() || '';
}

/** Gives each element a key that it has again in the next drawing, as long as equal ones before it are still there. */
function keyed<Found extends Element>(prefix: string, elements: Iterable<Found>): (readonly [string, Found])[] {
  const seen = new Map<string, number>();
  return [...elements].map((element) => {
    const name = `${prefix}:${identity(element)}`;
    const occurrence = seen.get(name) ?? 0;
    seen.set(name, occurrence + 1);
    return [`${name}:${occurrence}`, element];
  });
}

const foldsIn = (view: Element) => keyed('details', view.querySelectorAll('details'));
const fieldsIn = (view: Element) => keyed('control', view.querySelectorAll<Control>('input, textarea, select'));

const mayChange = (control: Control) =>
  !control.disabled &&
  !('readOnly' in control && control.readOnly) &&
  !NEVER.includes(control.type) &&
  // A password's field is left out also while its reader has made it visible.
  !control.dataset.passwordField &&
  control.autocomplete !== 'one-time-code';

function focusIn(view: Element): Focus | null {
  const element = document.activeElement;
  if (!element || element === view || !view.contains(element)) return null;
  const { selectionStart, selectionEnd } = element as HTMLInputElement;
  return {
    index: [...view.querySelectorAll(FOCUSABLE)].indexOf(element),
    tag: element.tagName,
    id: element.id,
    label: element.ariaLabel ?? '',
    text: element.matches('summary, button') ? element.textContent : '',
    start: selectionStart ?? null,
    end: selectionEnd ?? null,
  };
}

export const uiState = (view: Element): ViewUiState => ({
  details: foldsIn(view).map(([key, { open }]) => ({ key, open })),
  controls: fieldsIn(view)
    .filter(([, control]) => mayChange(control) && isTyped(control) && !SECRET.test(`${control.name} ${control.id}`))
    .map(([key, { value, tagName, type }]) => ({ key, value, tag: tagName, type })),
  focus: focusIn(view),
});

function giveFocus(view: Element, { index, tag, id, label, text, start, end }: Focus): void {
  const element = [...view.querySelectorAll<HTMLElement>(FOCUSABLE)][index];
  if (!element || element.tagName !== tag || element.id !== id || (element.ariaLabel ?? '') !== label) return;
  if (text && element.textContent !== text) return;
  element.focus({ preventScroll: true });
  if (start === null) return;
  try {
    (element as HTMLInputElement).setSelectionRange(start, end);
  } catch {
    // Some fields have no text to select.
  }
}

export function restoreUi(view: Element, state?: ViewUiState): void {
  if (!state) return;
  const folds = new Map(state.details.map(({ key, open }) => [key, open]));
  for (const [key, fold] of foldsIn(view)) fold.open = folds.get(key) ?? fold.open;
  const typed = new Map(state.controls.map((control) => [control.key, control]));
  for (const [key, control] of fieldsIn(view)) {
    const before = typed.get(key);
    if (!before || before.tag !== control.tagName || before.type !== control.type || !mayChange(control)) continue;
    control.value = before.value;
    // The field's form has to know that something is unsaved.
    control.dispatchEvent(new Event('input', { bubbles: true }));
  }
  if (state.focus) giveFocus(view, state.focus);
}
