// What time it is for the server, whose measurements are judged by their age. The reader's own clock may be wrong by
// minutes, and then all that was measured just now would look old, or yet to come.

/** The server's clock, in seconds. */
export function serverClock(localClock: () => number = () => Date.now() / 1000) {
  let ahead = 0;
  return {
    now: () => localClock() + ahead,
    /**
     * Call this before a question: the function that it gives takes the time that stands in the answer, in whole
     * seconds.
     */
    asking() {
      const askedAt = localClock();
      return (time: unknown): void => {
        if (typeof time !== 'number') return;
        // The answer's time was written some time between both. Only what that doesn't explain is the clock's fault.
        ahead = Math.min(time + 1 - askedAt, Math.max(time - localClock(), ahead));
      };
    },
  };
}

const clock = serverClock();
export const present = clock.now;
export const { asking } = clock;
