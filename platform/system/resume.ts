const BEAT = 5000;
const MISSED = 20_000;

export interface Resume {
  on(listener: () => void): () => void;
  /** Call it when the system itself tells of waking: the listeners hear at once, and not again by the clock. */
  woke(): void;
}

/** The machine woke from sleep: a regular beat came much too late. Works wherever there is a clock. */
export function createResume(clock: () => number = Date.now): Resume {
  const listeners = new Set<() => void>();
  let timer: NodeJS.Timeout | undefined;
  let lastBeat = 0;
  const woke = () => {
    lastBeat = clock();
    for (const listener of listeners) listener();
  };
  const beat = () => {
    if (clock() - lastBeat > MISSED) woke();
    lastBeat = clock();
  };
  return {
    woke,
    on(listener) {
      listeners.add(listener);
      lastBeat = clock();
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
