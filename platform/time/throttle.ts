// A throttle: work that is asked for without end runs at a pace that fits its effort.
import { timers } from './timers.ts';

const SHORTEST = 50;
/** The pause is at least this many times as long as the work took. */
const SHARE = 6;

/**
 * Runs the work at once, and again for whatever comes later, but never without a pause that fits its effort:
 * ten browsers that report without end must not slow the rest of the app. `pause` is what others need at least.
 */
export function throttle(work: () => void, pause: () => number): () => void {
  const now = () => performance.now();
  let resting = false;
  let isWanted = false;

  function runWork(): void {
    resting = true;
    isWanted = false;
    const started = now();
    work();
    // What the work pushes to the windows is done at the end of this turn, and belongs to its effort.
    queueMicrotask(() => {
      timers.after(Math.max(SHORTEST, pause(), (now() - started) * SHARE), () => {
        resting = false;
        if (isWanted) runWork();
      });
    });
  }
  return () => {
    isWanted = true;
    if (!resting) runWork();
  };
}
