// The clock and the network that the worker lives with. Tests bring their own.

export interface Environment {
  now(): number;
  after(milliseconds: number, run: () => void): () => void;
  every(milliseconds: number, run: () => void): () => void;
  open(address: string): WebSocket;
  readonly fetch: typeof fetch;
}

/** In milliseconds. */
export const LONGEST_ANSWER = 8_000;

/** Whether anybody answers at an address. What they say stays unread. */
export const isReachable = ({ fetch }: Pick<Environment, 'fetch'>, address: string): Promise<boolean> =>
  fetch(address, { mode: 'no-cors', cache: 'no-store', signal: AbortSignal.timeout(LONGEST_ANSWER) }).then(
    () => true,
    () => false,
  );

export const realEnvironment: Environment = {
  now: Date.now,
  after(milliseconds, run) {
    const timer = setTimeout(run, milliseconds);
    return () => clearTimeout(timer);
  },
  every(milliseconds, run) {
    const timer = setInterval(run, milliseconds);
    return () => clearInterval(timer);
  },
  open: (address) => new WebSocket(address),
  fetch: (...request) => fetch(...request),
};
