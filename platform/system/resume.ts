const BEAT = 5000;
const MISSED = 20_000;

export interface Resume {
  on(listener: () => void): () => void;
  /** For systems that tell it themselves: at once, and not again by the clock. */
  woke(): void;
}

/** The machine woke from sleep: a regular beat came much too late. Works wherever there is a clock. */
export function createResume(clock: () => number = Date.now): Resume {
  const listeners = new Set<() => void>();
  let timer: NodeJS.Timeout | undefined;
  let last = 0;
  const woke = () => {
    last = clock();
    for (const listener of listeners) listener();
  };
  const beat = () => {
    if (clock() - last > MISSED) woke();
    last = clock();
  };
  return {
    woke,
    on(listener) {
      listeners.add(listener);
      last = clock();
      timer ??= setInterval(beat, BEAT).unref();
      return () => {
        listeners.delete(listener);
        if (listeners.size > 0) return;
        clearInterval(timer);
        timer = undefined;
      };
    },
  };
}
