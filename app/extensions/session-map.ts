// What the worker has to know again after the browser stopped it. This storage lasts while the browser runs, and is
// never written to the disk.
import type { BrowserApi } from './browser-api.ts';

export interface SessionMap<Key, Value> extends Omit<ReadonlyMap<Key, Value>, 'forEach'> {
  /** Ends when the map holds what it held before; until then, neither ask nor change it. */
  readonly known: Promise<void>;
  set(key: Key, value: Value): void;
  delete(key: Key): boolean;
  clear(): void;
}

/** The map has `most` entries at most: the oldest make room for new ones. */
export function createSessionMap<Key extends string | number, Value>(
  api: Pick<BrowserApi, 'storage'>,
  name: string,
  most = 1000,
): SessionMap<Key, Value> {
  const map = new Map<Key, Value>();
  const known = api.storage.session.get([name]).then(
    ({ [name]: stored }) => {
      for (const [key, value] of Array.isArray(stored) ? stored : []) map.set(key, value);
    },
    () => undefined,
  );
  const store = () => void api.storage.session.set({ [name]: [...map] }).catch(() => undefined);
  return {
    known,
    get size() {
      return map.size;
    },
    get: (key) => map.get(key),
    has: (key) => map.has(key),
    keys: () => map.keys(),
    values: () => map.values(),
    entries: () => map.entries(),
    [Symbol.iterator]: () => map.entries(),
    set(key, value) {
      if (map.get(key) === value) return;
      map.delete(key);
      map.set(key, value);
      const [oldest] = map.keys();
      if (map.size > most && oldest !== undefined) map.delete(oldest);
      store();
    },
    delete(key) {
      const held = map.delete(key);
      if (held) store();
      return held;
    },
    clear() {
      if (map.size === 0) return;
      map.clear();
      store();
    },
  };
}
