/** In milliseconds. A clock that is set back by more is wrong, or was: nobody's time waits so long for it. */
const WAITS = 600_000;

/**
 * When something is said that comes now, after what was said `last`. Apps order by such times, so they never run
 * backwards: when the clock is set back a little, they stand still until it has caught up. When it is set back by more,
 * `correct` gives this very time to all that came later.
 */
export function saidAt(now: number, last: number, correct: () => void): number {
  if (last <= now + WAITS) return Math.max(now, last);
  correct();
  return now;
}
