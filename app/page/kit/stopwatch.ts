/**
 * Gives the milliseconds since this call, whatever happens to the computer's clock. Its sleep counts as well: on some
 * systems, the steady clock stands still meanwhile.
 */
export function stopwatch(): () => number {
  const [steady, wall] = [performance.now(), Date.now()];
  return () => Math.max(performance.now() - steady, Date.now() - wall);
}
