// What is remembered of each publication: also after a kill, and for anyone who looks then.
import type { PublicationProgress } from '../../app/shared/console/publication-progress.ts';
import type { Ground } from '../endpoint.ts';
import { migrate } from '../migrations.ts';

const STEPS = [
  `CREATE TABLE page_publications (
    -- Written anew, a row comes last: clocks may go back.
    number INTEGER PRIMARY KEY AUTOINCREMENT,
    -- It is published once, however often somebody asks.
    state TEXT NOT NULL UNIQUE, started INTEGER NOT NULL, open INTEGER NOT NULL, record TEXT NOT NULL,
    -- The row of the operators' log that tells of it.
    request TEXT NOT NULL
  )`,
];

export const migratePublications = (database: Ground['database']): void =>
  migrate(database, 'page-publications', STEPS);

/** How many publications operators see, the newest first. */
const TOLD = 100;

export interface PublicationRow {
  readonly state: string;
  /** In milliseconds. */
  readonly started: number;
  /** Whether it was approved, and hasn't ended. */
  readonly isOpen: boolean;
  /** How far the publication was when that was last written. */
  readonly record: PublicationProgress;
  readonly request: string;
}

export interface PublicationRecords {
  last(): PublicationRow | undefined;
  /** The newest publication comes first. */
  all(): PublicationProgress[];
  keep(row: Omit<PublicationRow, 'isOpen' | 'record'>, record: PublicationProgress, isOpen: boolean): void;
}

export function openRecords(database: Ground['database']): PublicationRecords {
  const latest = database.prepare('SELECT * FROM page_publications ORDER BY number DESC LIMIT ?');
  const write = database.prepare(
    'INSERT OR REPLACE INTO page_publications (state, started, open, record, request) VALUES (?, ?, ?, ?, ?)',
  );
  const rows = (most: number): PublicationRow[] =>
    latest.all(most).map(({ state, started, open, record, request }) => ({
      state: String(state),
      started: Number(started),
      isOpen: open === 1,
      record: JSON.parse(String(record)),
      request: String(request),
    }));
  return {
    last: () => rows(1)[0],
    all: () => rows(TOLD).map(({ record }) => record),
    keep: ({ state, started, request }, record, isOpen) =>
      void write.run(state, started, Number(isOpen), JSON.stringify(record), request),
  };
}
