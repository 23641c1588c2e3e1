import { reachableFrames } from '../../../page/kit/reachable-frames.ts';

/** Where the cursor was, in this page or in one of its frames. */
let focusedBefore: HTMLElement | null = null;

function focused(): HTMLElement | null {
  const frame = reachableFrames().find(({ frameElement }) => frameElement === document.activeElement);
  return (frame ?? window).document.activeElement as HTMLElement | null;
}

/**
 * While an update is handed over, nothing can be typed that nobody would save. When it fails, everything is as before,
 * and anyone who was writing goes on.
 */
export function holdInput(on: boolean): void {
  if (on) focusedBefore = focused();
  for (const { document } of [window, ...reachableFrames()]) document.documentElement.inert = on;
  if (!on) focusedBefore?.focus({ preventScroll: true });
}
