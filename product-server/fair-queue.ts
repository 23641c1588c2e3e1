// A fair queue for work that takes long, and of which only so much is done at once. Those who wait stand in a line, and
// the lines take turns: one that somebody fills holds up nobody in another. All who share stand in the same, such as the
// networks of one IPv6 line, and take turns there, too.
import { AsyncLocalStorage } from 'node:async_hooks';
import { Refused } from './endpoint.ts';
import { LINE_HAS, lineOf } from './networks.ts';

export type FairQueue = <Result>(owner: string, work: () => Promise<Result>) => Promise<Result>;

interface Waiting {
  readonly owner: string;
  go(): void;
}

export function createFairQueue(places: number, longest: number): FairQueue {
  const lines = new Map<string, Waiting[]>();
  let free = places;
  // Whoever has a place doesn't wait for their turn on the main thread as well: all others wait for the place.
  const atOnce = AsyncLocalStorage.snapshot();
  function next(): void {
    const [first] = lines;
    if (!first) return void free++;
    const [name, [waiting, ...line]] = first;
    // The line goes behind all others again, unless it is empty; and in it, what else its first one waits for.
    lines.delete(name);
    const isOwn = ({ owner }: Waiting) => owner === waiting?.owner;
    if (line.length > 0) lines.set(name, [...line.filter((each) => !isOwn(each)), ...line.filter(isOwn)]);
    waiting?.go();
  }
  return async <Result>(owner: string, work: () => Promise<Result>): Promise<Result> => {
    const name = lineOf(owner);
    const line = lines.get(name) ?? [];
    const own = line.filter((waiting) => waiting.owner === owner).length;
    const isFull = own >= longest || (own > 0 && line.length >= longest * LINE_HAS);
    if (isFull) throw new Refused('Der Server ist ausgelastet.', 503);
    if (free > 0) free--;
    else {
      await new Promise<void>((go) => {
        line.push({ owner, go });
        lines.set(name, line);
      });
    }
    try {
      return await atOnce(work);
    } finally {
      next();
    }
  };
}
