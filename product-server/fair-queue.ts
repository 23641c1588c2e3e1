// A fair queue for work that takes long, and of which only so much is done at once. Those who wait stand in a line, and
// the lines take turns: one that somebody fills holds up nobody in another. All networks of one IPv6 line stand in the
// same.
import { AsyncLocalStorage } from 'node:async_hooks';
import { Refused } from './endpoint.ts';
import { LINE_HAS, lineOf } from './networks.ts';

export type FairQueue = <Result>(owner: string, work: () => Promise<Result>) => Promise<Result>;

export function createFairQueue(places: number, longest: number): FairQueue {
  const lines = new Map<string, { readonly owner: string; go(): void }[]>();
  let free = places;
  // Whoever has a place doesn't wait for their turn on the main thread as well: all others wait for the place.
  const atOnce = AsyncLocalStorage.snapshot();
  function next(): void {
    const [first] = lines;
    if (!first) return void free++;
    const [name, line] = first;
    // The line goes behind all others again, unless it is empty.
    lines.delete(name);
    const waiting = line.shift();
    if (line.length > 0) lines.set(name, line);
    waiting?.go();
  }
  return async <Result>(owner: string, work: () => Promise<Result>): Promise<Result> => {
    const name = lineOf(owner);
    const line = lines.get(name) ?? [];
    const own = line.filter((waiting) => waiting.owner === owner).length;
    if (own >= longest || line.length >= longest * LINE_HAS) throw new Refused('Der Server ist ausgelastet.', 503);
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
