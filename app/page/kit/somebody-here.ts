// Whether somebody sits at this window: one that was left in front reads nothing for its owner.
import { hearEverywhere } from './reachable-frames.ts';

/** How many milliseconds hands may rest while their owner reads. */
const REST = 60_000;

/**
 * `returned` runs with the first sign of somebody after a longer rest. `unattended`: nobody has opened this window, so
 * until somebody touches it, nobody is there.
 */
export function watchForSomebody(returned: () => void, unattended: boolean): () => boolean {
  let lastSign = unattended ? Number.NEGATIVE_INFINITY : performance.now();
  const isHere = () => performance.now() - lastSign < REST;
  function noteSign(): void {
    const wasHere = isHere();
    lastSign = performance.now();
    if (!wasHere) returned();
  }
  hearEverywhere(['pointermove', 'pointerdown', 'keydown', 'wheel'], noteSign);
  // Whoever comes back from another program has pressed something there. A window that nobody has opened gets the focus
  // by itself.
  window.addEventListener('focus', () => lastSign > 0 && noteSign());
  return isHere;
}
