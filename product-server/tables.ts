// Tables change while old databases live on: each subject has a list of steps that only grows.
import type { DatabaseSync } from 'node:sqlite';

/** Takes the steps that this database hasn't taken yet. One that was ever released must not change any more. */
export function growTables(database: DatabaseSync, subject: string, steps: readonly string[]): void {
  database.exec(
    'CREATE TABLE IF NOT EXISTS table_steps (subject TEXT PRIMARY KEY, taken INTEGER NOT NULL) WITHOUT ROWID',
  );
  const row = database.prepare('SELECT taken FROM table_steps WHERE subject = ?').get(subject);
  const taken = Number(row?.taken ?? 0);
  if (taken >= steps.length) return;
  // All or none: who is killed in between starts again from where the tables were.
  database.exec('BEGIN IMMEDIATE');
  try {
    for (const step of steps.slice(taken)) database.exec(step);
    database.prepare('INSERT OR REPLACE INTO table_steps VALUES (?, ?)').run(subject, steps.length);
    database.exec('COMMIT');
  } catch (error) {
    database.exec('ROLLBACK');
    throw error;
  }
}
