// What the window around a Second Layer's frame wishes of it. Words that are being written there keep their place.
import { reachableFrames } from '../../../shared/page/kit/reachable-frames.ts';
import { isEditingIn } from '../editing.ts';

interface LayerFrame extends Window {
  readonly TivoraLayers?: { showBoard(): void };
}

/**
 * Who turns to another Second Layer has no wish to go on writing in this one: its editor closes as if by its own
 * button, and keeps the words.
 */
export function leaveEditor(): void {
  for (const { document } of reachableFrames()) {
    // While something is on its way, the button does nothing.
    document.querySelector<HTMLButtonElement>('dialog[data-own-draft][open] footer .out')?.click();
  }
}

export function showBoard(): void {
  for (const frame of reachableFrames() as LayerFrame[]) {
    if (!isEditingIn(frame.document)) frame.TivoraLayers?.showBoard();
  }
}
