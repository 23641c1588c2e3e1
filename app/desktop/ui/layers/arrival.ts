// When lists that were asked for together come into sight: once all are there, or after a moment without the slow ones.

/** After so many milliseconds, the lists that are there come into sight without the slow ones. */
const TIMEOUT = 1000;

interface Coming {
  /** Whether there is anything in the list; undefined until it has come. */
  readonly filled: boolean | undefined;
  readonly failed?: boolean;
}

export function createArrival(lists: () => readonly Coming[], over: () => void, signal: AbortSignal) {
  let isOver = false;
  const timer = setTimeout(() => {
    if (isOver) return;
    isOver = true;
    over();
  }, TIMEOUT);
  signal.addEventListener('abort', () => clearTimeout(timer));
  return {
    /** To be asked while drawing. */
    isOver(): boolean {
      isOver ||= lists().every(({ filled, failed }) => filled !== undefined || failed);
      return isOver;
    },
  };
}
