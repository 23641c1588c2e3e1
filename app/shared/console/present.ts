// What time it is for the server, whose measurements are judged by their age. The reader's own clock may be wrong by
// minutes, and then all that was measured just now would look old, or yet to come.

/** In seconds. */
export function serverClock(localClock: () => number = () => Date.now() / 1000) {
  let ahead = 0;
  return {
    now: () => localClock() + ahead,
    /** Before a question: what it gives takes the whole second that stands in the answer. */
    asking() {
      const askedAt = localClock();
      return (time: unknown): void => {
        if (typeof time !== 'number') return;
        // It was written some time between both. Only what that doesn't explain is the clock's.
        ahead = Math.min(time + 1 - askedAt, Math.max(time - localClock(), ahead));
      };
    },
  };
}

const clock = serverClock();
export const present = clock.now;
export const { asking } = clock;
