// A server that begins with what a backup held doesn't know what the lost one did since: which months it charged, and which
// numbers its documents had. So it charges for none of those months, and numbers its own documents anew.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { backupNotedIn, RESTORED } from '../backup/restore.ts';
import type { Ground } from '../endpoint.ts';
import { inTransaction } from '../migrations.ts';

export interface Restored {
  /** When this server began with a backup, in milliseconds. With 0, it never did. */
  readonly at: number;
  /** How many documents the server had then. */
  readonly documents: number;
}

/**
 * People may have documents of the lost server with the next numbers: from then on, the moment stands in each number.
 */
export const seriesOf = (at: number): string => new Date(at).toISOString().replace(/\D/g, '').slice(2, 14);

const NEVER: Restored = { at: 0, documents: 0 };

/** `begin` runs once, on the first start from a backup, before anything is charged. */
export function openRestored(
  { database, clock, folder }: Pick<Ground, 'database' | 'clock' | 'folder'>,
  begin: () => void,
): () => Restored {
  const find = database.prepare('SELECT 1 FROM restores WHERE backup = ?');
  const note = database.prepare('INSERT INTO restores SELECT ?, ?, ifnull(max(number), 0) FROM invoices');
  const findLastRestore = database.prepare('SELECT at, documents FROM restores ORDER BY at DESC LIMIT 1');
  let cached: Restored | undefined;
  return function restored() {
    if (cached) return cached;
    // Both notes stay: a server that is killed in between, or loses the last moments, begins again.
    for (const backup of [backupNotedIn(database), backupOf(folder)]) {
      if (backup === undefined || find.get(backup)) continue;
      inTransaction(database, () => {
        begin();
        note.run(backup, clock.now());
      });
    }
    const lastRestore = (findLastRestore.get() as Restored | undefined) ?? NEVER;
    // A change that is under way may still be taken back.
    if (!database.isTransaction) cached = lastRestore;
    return lastRestore;
  };
}

function backupOf(folder: string): number | undefined {
  try {
    return JSON.parse(readFileSync(join(folder, RESTORED), 'utf8')).backup;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined;
    throw error;
  }
}
