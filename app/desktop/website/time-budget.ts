/** The time of a whole check, from which every step gets a slice. */
export interface TimeBudget {
  readonly deadline: number;
  now(): number;
  readonly spent: boolean;
  /** The slice of one of several attempts that are still possible before `limit`. */
  share(limit: number, attempts: number, most: number): number;
  /** Runs a step with an abort signal of its own. Fails when its slice is over. */
  run<T>(milliseconds: number, step: (signal: AbortSignal) => Promise<T>): Promise<T>;
  /** Ends every step that still runs. */
  end(): void;
}

export function createTimeBudget(total: number): TimeBudget {
  const now = () => performance.now();
  const deadline = now() + total;
  const budgetAbort = new AbortController();
  const remaining = () => deadline - now();
  return {
    deadline,
    now,
    get spent() {
      return remaining() <= 0;
    },
    share: (limit, attempts, most) => Math.max(1, Math.min(most, Math.floor((limit - now()) / attempts))),
    async run(milliseconds, step) {
      if (remaining() <= 0) throw new Error('No time left');
      const stepAbort = new AbortController();
      const signal = AbortSignal.any([stepAbort.signal, budgetAbort.signal]);
      const timer = setTimeout(() => stepAbort.abort(), Math.max(1, Math.min(milliseconds, remaining())));
      try {
        const working = step(signal);
        const aborted = new Promise<never>((_, reject) => {
          signal.addEventListener('abort', () => reject(signal.reason), { once: true });
        });
        return await Promise.race([working, aborted]);
      } finally {
        clearTimeout(timer);
        stepAbort.abort();
      }
    },
    end: () => budgetAbort.abort(),
  };
}
