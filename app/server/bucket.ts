/** Allows `capacity` at once, and then one every `interval` milliseconds. */
export function createBucket(capacity: number, interval: number, clock: () => number): { take(): boolean } {
  let tokens = capacity;
  let filled = clock();
  return {
    take() {
      const now = clock();
      tokens = Math.min(capacity, tokens + (now - filled) / interval);
      filled = now;
      if (tokens < 1) return false;
      tokens -= 1;
      return true;
    },
  };
}
