// An expiring map (TTL cache): what the server remembers for a while only, and nowhere but in its memory.
import type { Clock } from '../platform/time/clock.ts';

/** The oldest make room for new ones. */
const MOST = 100_000;

export interface ExpiringMap<Value> {
  get(key: string): Value | undefined;
  /** Its time begins anew. */
  set(key: string, value: Value): void;
  delete(key: string): void;
  find(wanted: (value: Value) => boolean): Value | undefined;
  all(): IterableIterator<readonly [key: string, value: Value]>;
}

export function createExpiringMap<Value>(clock: Clock, lifetime: number): ExpiringMap<Value> {
  const all = new Map<string, { readonly value: Value; readonly until: number }>();
  /** Those that have run out lie in front. */
  const tidy = () => {
    for (const [key, { until }] of all) {
      if (until > clock.steady() && all.size <= MOST) return;
      all.delete(key);
    }
  };
  function* living() {
    const now = clock.steady();
    for (const [key, { value, until }] of all) if (until > now) yield [key, value] as const;
  }
  return {
    get(key) {
      const entry = all.get(key);
      return entry && entry.until > clock.steady() ? entry.value : undefined;
    },
    set(key, value) {
      // The map stays in the order of its times.
      all.delete(key);
      all.set(key, { value, until: clock.steady() + lifetime });
      tidy();
    },
    delete: (key) => void all.delete(key),
    find(wanted) {
      for (const [, value] of living()) if (wanted(value)) return value;
      return undefined;
    },
    all: living,
  };
}

/** Gives the same answer for a while: however many ask, it is looked up only so often. */
export function cachedFor<Value>(clock: Clock, lifetime: number, look: () => Promise<Value>): () => Promise<Value> {
  let last: { readonly value: Promise<Value>; readonly until: number } | undefined;
  return () => {
    if (last && clock.steady() < last.until) return last.value;
    const value = look();
    last = { value, until: clock.steady() + lifetime };
    value.catch(() => (last = undefined));
    return value;
  };
}
