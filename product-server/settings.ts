// Settings: what the console sets, and the service does. A record for each subject, which both of them read.
import { isDeepStrictEqual } from 'node:util';
import { type GenericSchema, type InferOutput, type ObjectEntries, type ObjectSchema, safeParse } from 'valibot';
import { createCache } from './cache.ts';
import { type Ground, Refused } from './endpoint.ts';
import { migrate } from './migrations.ts';

export interface Setting<Values extends object> {
  now(): {
    readonly revision: number;
    readonly values: Values;
    /** In milliseconds; 0 when nobody ever did, or longer ago than this is kept. */
    readonly changed: number;
  };
  /**
   * Changes only the values that are given. Refuses those who looked at an older revision; after a lost answer the same
   * change comes again, and finds nothing to do.
   */
  change(revision: number, changes: Partial<Values>): { readonly before: Values; readonly after: Values };
}

export interface Settings {
  /** What an older record lacks, or has in a form that no longer fits, is as at the start. */
  of<Entries extends ObjectEntries>(
    name: string,
    schema: ObjectSchema<Entries, undefined>,
    start: InferOutput<ObjectSchema<Entries, undefined>>,
  ): Setting<InferOutput<ObjectSchema<Entries, undefined>>>;
}

const STEPS = [
  'CREATE TABLE settings (name TEXT PRIMARY KEY, revision INTEGER NOT NULL, record TEXT NOT NULL) WITHOUT ROWID',
  'ALTER TABLE settings ADD COLUMN changed INTEGER NOT NULL DEFAULT 0',
];

export const migrateSettings = (database: Ground['database']): void => migrate(database, 'settings', STEPS);

export const changedMeanwhile = () =>
  Refused.of('Inzwischen hat jemand anderes hier etwas geändert. Bitte lade den aktuellen Stand.', 409);

/** More records than there are. */
const MOST = 1000;

export function openSettings({ database, clock }: Pick<Ground, 'database' | 'clock'>): Settings {
  const find = database.prepare('SELECT revision, record, changed FROM settings WHERE name = ?');
  const write = database.prepare('INSERT OR REPLACE INTO settings VALUES (?, ?, ?, ?)');
  /** How each record is read. */
  const valuesOf = new Map<string, (record: object) => object>();
  /** Some records are asked for several times with every request. */
  const cachedRecords = createCache(database, {
    most: MOST,
    changes: [
      { table: 'settings', at: 'INSERT', keys: ['new.name'] },
      { table: 'settings', at: 'UPDATE', keys: ['new.name'] },
      { table: 'settings', at: 'DELETE', keys: ['old.name'] },
    ],
    find(name) {
      const { revision = 1, record = '{}', changed = 0 } = find.get(name) ?? {};
      const values = valuesOf.get(name)?.(JSON.parse(String(record)));
      return { revision: Number(revision), values, changed: Number(changed) };
    },
  });

  return {
    of(name, { entries }, start) {
      type Values = typeof start;
      const fits = ([key, value]: [string, unknown]) =>
        Object.hasOwn(entries, key) && safeParse(entries[key] as GenericSchema, value).success;
      valuesOf.set(name, (record) => ({ ...start, ...Object.fromEntries(Object.entries(record).filter(fits)) }));
      const now = () => cachedRecords.get(name) as ReturnType<Setting<Values>['now']>;
      return {
        now,
        change(given, changes) {
          const { revision, values: before } = now();
          const after = { ...before, ...changes };
          if (isDeepStrictEqual(before, after)) return { before, after };
          if (given !== revision) throw changedMeanwhile();
          write.run(name, revision + 1, JSON.stringify(after), clock.now());
          return { before, after };
        },
      };
    },
  };
}
