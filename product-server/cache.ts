// Caches of what the database says. Triggers drop an entry as soon as a row that it rests on changes, whoever wrote it:
// a subject, a foreign key or another trigger.
import type { DatabaseSync } from 'node:sqlite';
import type { Clock } from '../platform/time/clock.ts';

/** A change after which entries are read anew. */
export interface Change {
  readonly table: string;
  readonly at: 'INSERT' | 'DELETE' | 'UPDATE' | `UPDATE OF ${string}`;
  /** In SQL, such as `new.account`: the keys whose entries go. */
  readonly keys: readonly string[];
}

export interface Cache<Value> {
  get(key: string): Value;
}

interface Options<Value> {
  /** The most entries that there may be. One more pushes out the one that was asked for longest ago. */
  readonly most: number;
  readonly changes: readonly Change[];
  /** How long an entry holds at most: no change tells of some things, such as the end of a paid month. */
  readonly lifetime?: { readonly clock: Clock; readonly time: number };
  find(key: string): Value;
}

let count = 0;

/** The triggers see the changes of this connection only: it alone writes. */
export function createCache<Value>(
  database: DatabaseSync,
  { most, changes, lifetime, find }: Options<Value>,
): Cache<Value> {
  const entries = new Map<string, { readonly value: Value; readonly until: number }>();
  const now = () => lifetime?.clock.steady() ?? 0;
  const name = `cache_${++count}`;
  database.function(`drop_from_${name}`, (key) => {
    entries.delete(String(key));
    return null;
  });
  for (const [index, { table, at, keys }] of changes.entries()) {
    database.exec(`CREATE TEMP TRIGGER ${name}_${index} AFTER ${at} ON ${table} BEGIN
      SELECT ${keys.map((key) => `drop_from_${name}(${key})`).join(', ')}; END`);
  }
  return {
    get(key) {
      const known = entries.get(key);
      // The map stays in the order in which they were asked for.
      entries.delete(key);
      if (known && known.until > now()) {
        entries.set(key, known);
        return known.value;
      }
      const value = find(key);
      // What isn't there may come. What this transaction has written may be rolled back yet.
      if (value === undefined || database.isTransaction) return value;
      entries.set(key, { value, until: now() + (lifetime?.time ?? Number.POSITIVE_INFINITY) });
      if (entries.size > most) entries.delete(entries.keys().next().value ?? key);
      return value;
    },
  };
}
