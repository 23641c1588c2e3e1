import { lookup } from 'node:dns/promises';

/** All addresses of a host, in the resolver's order. */
export type Resolve = (host: string, signal: AbortSignal) => Promise<readonly string[]>;

export const resolveHost: Resolve = async (host) => {
  const found = await lookup(host, { all: true, order: 'verbatim' });
  return found.map(({ address }) => address);
};

/** The resolver knows for sure that there is no such host. */
export const isUnknownHost = (error: unknown): boolean =>
  ['ENOTFOUND', 'ENODATA'].includes((error as NodeJS.ErrnoException | undefined)?.code ?? '');
