// Who turns away from a Second Layer has no wish to go on writing there: its editor closes as if by its own button, and
// keeps the words. All else that is being written keeps the frame where it is.
import { reachableFrames } from '../../../shared/page/kit/reachable-frames.ts';

export function leaveEditor(): void {
  for (const { document } of reachableFrames()) {
    // While something is on its way, the button does nothing.
    document.querySelector<HTMLButtonElement>('dialog[data-own-draft][open] footer .out')?.click();
  }
}
