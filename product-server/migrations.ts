// Database migrations: tables change while old databases live on. Each subject has a list of steps that only grows.
import type { DatabaseSync } from 'node:sqlite';

/** Takes the steps that this database hasn't taken yet. One that was ever released must not change any more. */
export function migrate(database: DatabaseSync, subject: string, steps: readonly string[]): void {
  database.exec(
    'CREATE TABLE IF NOT EXISTS table_steps (subject TEXT PRIMARY KEY, taken INTEGER NOT NULL) WITHOUT ROWID',
  );
  const row = database.prepare('SELECT taken FROM table_steps WHERE subject = ?').get(subject);
  const taken = Number(row?.taken ?? 0);
  if (taken >= steps.length) return;
  inTransaction(database, () => {
    for (const step of steps.slice(taken)) database.exec(step);
    database.prepare('INSERT OR REPLACE INTO table_steps VALUES (?, ?)').run(subject, steps.length);
  });
}

/**
 * Does what takes long at a start. If somebody, or what watches over the server, ends it meanwhile, the next start serves
 * without, and the one after that tries again.
 */
export function tryPatience(database: DatabaseSync, name: string, work: () => void): void {
  const end = database.prepare('DELETE FROM table_steps WHERE subject = ?');
  const { changes } = database.prepare('INSERT OR IGNORE INTO table_steps VALUES (?, 0)').run(name);
  try {
    if (changes) work();
  } finally {
    end.run(name);
  }
}

/**
 * If the server is killed in between, or the change fails, everything is as it was. Within another transaction, that
 * one decides.
 */
export function inTransaction<T>(database: DatabaseSync, change: () => T): T {
  if (database.isTransaction) return change();
  database.exec('BEGIN IMMEDIATE');
  try {
    const result = change();
    database.exec('COMMIT');
    return result;
  } catch (error) {
    // A full disk may have ended the transaction already.
    if (database.isTransaction) database.exec('ROLLBACK');
    throw error;
  }
}
