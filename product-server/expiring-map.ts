// An expiring map (TTL cache): what the server remembers for a while only, and nowhere but in its memory.
import { AsyncLocalStorage } from 'node:async_hooks';
import type { Clock } from '../platform/time/clock.ts';

/** The most entries of one map: the oldest make room for new ones. */
const MOST = 100_000;

export interface ExpiringMap<Value> {
  get(key: string): Value | undefined;
  /** The entry's time begins anew. */
  set(key: string, value: Value): void;
  delete(key: string): void;
  find(wanted: (value: Value) => boolean): Value | undefined;
  all(): IterableIterator<readonly [key: string, value: Value]>;
}

export function createExpiringMap<Value>(clock: Clock, lifetime: number): ExpiringMap<Value> {
  const entries = new Map<string, { readonly value: Value; readonly until: number }>();
  /** Entries that have run out lie in front. */
  const cleanUp = () => {
    for (const [key, { until }] of entries) {
      if (until > clock.steady() && entries.size <= MOST) return;
      entries.delete(key);
    }
  };
  function* liveEntries() {
    const now = clock.steady();
    for (const [key, { value, until }] of entries) if (until > now) yield [key, value] as const;
  }
  return {
    get(key) {
      const entry = entries.get(key);
      return entry && entry.until > clock.steady() ? entry.value : undefined;
    },
    set(key, value) {
      // The map stays in the order in which its entries run out.
      entries.delete(key);
      entries.set(key, { value, until: clock.steady() + lifetime });
      cleanUp();
    },
    delete: (key) => void entries.delete(key),
    find(wanted) {
      for (const [, value] of liveEntries()) if (wanted(value)) return value;
      return undefined;
    },
    all: liveEntries,
  };
}

/** Gives the same answer for a while: however many ask, it is looked up only so often. */
export function cachedFor<Value>(clock: Clock, lifetime: number, look: () => Promise<Value>): () => Promise<Value> {
  // The look-up counts for nobody: otherwise all would wait until the turn of the one who asked first.
  const forAll = AsyncLocalStorage.snapshot();
  let last: { readonly value: Promise<Value>; readonly until: number } | undefined;
  return () => {
    if (last && clock.steady() < last.until) return last.value;
    const value = forAll(look);
    last = { value, until: clock.steady() + lifetime };
    value.catch(() => (last = undefined));
    return value;
  };
}
