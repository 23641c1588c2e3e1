import { lookup } from 'node:dns/promises';

/** All addresses of a host, in the resolver's order. */
export type Resolve = (host: string, signal: AbortSignal) => Promise<readonly string[]>;

/** The system can't be told to stop looking; an abort only ends the waiting. */
export const resolveHost: Resolve = async (host, signal) => {
  signal.throwIfAborted();
  const aborted = new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason), { once: true });
  });
  const found = await Promise.race([lookup(host, { all: true, order: 'verbatim' }), aborted]);
  return found.map(({ address }) => address);
};

/** The resolver knows for sure that there is no such host. */
export const isUnknownHost = (error: unknown): boolean =>
  ['ENOTFOUND', 'ENODATA'].includes((error as NodeJS.ErrnoException | undefined)?.code ?? '');
