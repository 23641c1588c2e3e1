import { focusedIn } from '../../../page/kit/cursor.ts';
import { reachableFrames } from '../../../page/kit/reachable-frames.ts';

/** Where the cursor was, in this page or in one of its frames. */
let focusedBefore: HTMLElement | null = null;

/**
 * While an update is handed over, nothing can be typed that nobody would save. When it fails, everything is as before,
 * and anyone who was writing goes on.
 */
export function holdInput(on: boolean): void {
  if (on) focusedBefore = focusedIn(document);
  for (const { document } of [window, ...reachableFrames()]) document.documentElement.inert = on;
  if (!on) focusedBefore?.focus({ preventScroll: true });
}
