// Whether somebody is writing, deciding or choosing a file: then nothing may move under them.
import { reachableFrames } from '../../../page/kit/reachable-frames.ts';

const WRITTEN = 'textarea, [contenteditable="true"]';
const TYPED = `${WRITTEN}, input:not([type]), input[type="text"], input[type="search"]`;
/** Fields outside a chat's composer, whose words are saved as a draft at once. */
const NO_CHAT = `:is(${WRITTEN}):not(.composer *)`;

/** Nothing in a minimised pane's frame is visible, and yet none of it may be lost. */
const isMinimized = ({ defaultView }: Document) => defaultView?.frameElement?.checkVisibility() === false;
const isShown = (element: Element) =>
  (element.checkVisibility() || isMinimized(element.ownerDocument)) && !element.closest('dialog:not([open])');

/** A Second Layer's page is a dialogue itself (`#second-layer-dialog`), but one that asks nothing. */
function isEditingIn(page: Document, { ignorePageAddress = false, ignoreUnsent = false } = {}): boolean {
  const focused = page.hasFocus() ? page.activeElement : null;
  const address = ignorePageAddress && focused?.id === 'page-address';
  if (focused?.matches(TYPED) && isShown(focused) && !address) return true;
  const some = (selector: string, test: (element: HTMLElement) => boolean = () => true) =>
    [...page.querySelectorAll<HTMLElement>(selector)].some((element) => isShown(element) && test(element));
  return (
    some('dialog[open]:not(#second-layer-dialog), [aria-modal="true"]') ||
    some(ignoreUnsent ? NO_CHAT : WRITTEN, (element) =>
      Boolean(('value' in element ? String(element.value) : element.textContent).trim()),
    ) ||
    some('input[type="file"]', (element) => Boolean((element as HTMLInputElement).files?.length))
  );
}

export const isEditing = ({ ignorePageAddress = false } = {}): boolean =>
  isEditingIn(document, { ignorePageAddress }) || reachableFrames().some((frame) => isEditingIn(frame.document));

/** Whether somebody writes in a Second Layer. Half a sentence to its chat keeps nobody there. */
export const isEditingLayer = (page: Document): boolean => isEditingIn(page, { ignoreUnsent: true });
