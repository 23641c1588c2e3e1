import { type Control, controlsIn, isTyped } from '../blocks/follow.ts';

const isControl = (element: Element | null): element is Control => element?.matches('input, textarea, select') === true;
/** Whether the cursor only rests in a search that was sent: its reader watches the list, which may change. */
const isFound = (field: Control) => field.closest('.filters, .find') !== null && !isTyped(field);

/** Whether news would disturb: somebody types, reads a dialogue, or has left something unsaved. */
export function isEditing(content: Element): boolean {
  const { activeElement } = document;
  return (
    document.querySelector('dialog[open]') !== null ||
    content.querySelector('[data-unsaved="true"]') !== null ||
    (content.contains(activeElement) && isControl(activeElement) && !isFound(activeElement))
  );
}

/**
 * Whether something would be lost with the window: typed words, or what is never shown again. Pages below the closed
 * door count, too.
 */
export const isUnsaved = (): boolean =>
  [...document.querySelectorAll('[data-unsaved="true"]')].some((part) => !part.closest('.door')) ||
  controlsIn(document.body).some(
    (control) =>
      control.closest('.content, dialog') &&
      !control.closest('.door, .filters, .find, .export, .commands') &&
      isTyped(control),
  );
