import { lookup, Resolver } from 'node:dns/promises';

/** All addresses of a host, in the resolver's order. */
export type Resolve = (host: string, signal: AbortSignal) => Promise<readonly string[]>;

/**
 * Without a network, Windows says of every host that there is none. Only a name server knows that: a new `Resolver`
 * asks those of the network where the machine is now.
 */
const findAddresses = (host: string): Promise<readonly string[]> =>
  lookup(host, { all: true, order: 'verbatim' }).then(
    (found) => found.map(({ address }) => address),
    (error: unknown) => {
      if (isUnknownHost(error)) return new Resolver().resolve4(host);
      throw error;
    },
  );

/** The system can't be told to stop looking; an abort only ends the waiting. */
export const resolveHost: Resolve = async (host, signal) => {
  signal.throwIfAborted();
  const aborted = new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason), { once: true });
  });
  return Promise.race([findAddresses(host), aborted]);
};

/** The resolver knows for sure that there is no such host. */
export const isUnknownHost = (error: unknown): boolean =>
  ['ENOTFOUND', 'ENODATA'].includes((error as NodeJS.ErrnoException | undefined)?.code ?? '');
