// What the window around a Second Layer's frame wishes of it. Words that are being written there keep their place.
import { type CursorWish, wishForCursor } from '../../../page/kit/cursor.ts';
import { reachableFrames } from '../../../page/kit/reachable-frames.ts';
import { layerFor } from '../../../shared/layers/second-layer.ts';
import { isEditingLayer } from './editing.ts';

interface LayerFrame extends Window {
  readonly TivoraLayers?: { showBoard(): void };
}

/** For the event `make-way` of a dialogue that keeps its words: it closes, unless something is on its way. */
export const makeWayBy =
  (close: () => void) =>
  ({ currentTarget }: Event): void => {
    if ((currentTarget as Element).ariaBusy !== 'true') close();
  };

/** Dialogues in a Second Layer, but not its page, which is one itself. */
const DIALOGUES = 'dialog[open]:not(#second-layer-dialog)';

/** Whether somebody has written in the dialogue. A published text that stands unchanged in its field doesn't count. */
const hasWords = (dialog: HTMLElement) =>
  dialog.dataset.explicitClose === 'true' ||
  [...dialog.querySelectorAll('textarea')].some(({ value, defaultValue }) => value.trim() && value !== defaultValue);

/**
 * Anyone who turns to another Second Layer has no wish to go on writing in this one: what they had begun makes way, and
 * keeps their words. Where it can't, the cursor shows why this page stays.
 */
export function leaveEditor(wish = wishForCursor()): void {
  for (const { document } of reachableFrames()) {
    // What was opened from another dialogue closes before it.
    for (const dialog of [...document.querySelectorAll<HTMLDialogElement>(DIALOGUES)].reverse()) {
      dialog.dispatchEvent(new Event('make-way'));
      const field = dialog.isConnected && dialog.open && hasWords(dialog) && dialog.querySelector('textarea');
      if (field) wish.give(field);
    }
  }
}

/** To be called once a page was opened. Anyone who opened the one that they are writing about goes on writing. */
export function leaveEditorFor(url: unknown, before: string | undefined, wish: CursorWish): void {
  if (layerFor(String(url))?.id !== layerFor(before)?.id) leaveEditor(wish);
}

export function showBoard(): void {
  for (const frame of reachableFrames() as LayerFrame[]) {
    if (!isEditingLayer(frame.document)) frame.TivoraLayers?.showBoard();
  }
}
