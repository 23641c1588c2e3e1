// What is stored with its end by the server's clock, and was to last for so long at most. A clock that is wrong for a
// while changes nothing of it: where it was ahead at the beginning, this run of the server knows the end by itself.
import type { Clock } from '../platform/time/clock.ts';

export interface StoredEnds {
  /** To be called when something begins anew under this key. Gives the end to store. */
  begin(key: string): number;
  isOver(key: string, until: number): boolean;
}

export function createStoredEnds(clock: Clock, longest: number): StoredEnds {
  /** By the steady clock, for whatever seemed to last for longer. */
  const latest = new Map<string, number>();
  return {
    begin(key) {
      latest.delete(key);
      return clock.now() + longest;
    },
    isOver(key, until) {
      const now = clock.now();
      if (until > now + longest && !latest.has(key)) latest.set(key, clock.steady() + longest);
      return until <= now || clock.steady() >= (latest.get(key) ?? Number.POSITIVE_INFINITY);
    },
  };
}
