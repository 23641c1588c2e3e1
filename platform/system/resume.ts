const BEAT = 5000;
const MISSED = 20_000;

/** The machine woke from sleep: a regular beat came much too late. Works wherever there is a clock. */
export function onResume(listener: () => void, clock: () => number = Date.now): () => void {
  let last = clock();
  const timer = setInterval(() => {
    const now = clock();
    if (now - last > MISSED) listener();
    last = now;
  }, BEAT).unref();
  return () => clearInterval(timer);
}
