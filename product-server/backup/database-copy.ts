// A copy of the database as it was at one moment, while others write. Made on the server's own connection, it would
// make them wait, and on an ordinary other one it would begin anew with each write: it needs a connection that holds on
// to its moment.
import { closeSync, fdatasyncSync, openSync } from 'node:fs';
import { backup, DatabaseSync } from 'node:sqlite';
import { removePatiently } from '../../platform/files/safe-write.ts';

/** Some four megabytes at a time: other work that needs one of the process's few threads for files soon has it. */
const PAGES = 1000;

/** In bytes. */
export function sizeOfDatabase(file: string): number {
  const database = new DatabaseSync(file, { timeout: 5000 });
  try {
    const row = database
      .prepare('SELECT page_count * page_size AS size FROM pragma_page_count, pragma_page_size')
      .get();
    return Number(row?.size);
  } finally {
    database.close();
  }
}

/** Removes what a copy that broke off has left, too. */
export function removeDatabase(file: string): void {
  for (const each of [file, `${file}-wal`, `${file}-shm`, `${file}-journal`]) removePatiently(each);
}

export async function copyDatabase(from: string, to: string): Promise<void> {
  const source = new DatabaseSync(from, { timeout: 5000 });
  try {
    source.exec('PRAGMA query_only = ON; BEGIN; SELECT count(*) FROM sqlite_schema');
    // Once the system has much to bring onto the disk, every writer has to wait for all of it.
    await backup(source, to, { rate: PAGES, progress: () => flushFile(to) });
  } finally {
    source.close();
  }
}

function flushFile(path: string): void {
  const file = openSync(path, 'r+');
  try {
    fdatasyncSync(file);
  } finally {
    closeSync(file);
  }
}

export class FaultyDatabase extends Error {}

/** Gives the uploaded files that the database names. Fails where SQLite finds a fault. */
export function filesNamedIn(file: string): string[] {
  const database = new DatabaseSync(file);
  try {
    const found = database.prepare('PRAGMA quick_check(1)').get()?.quick_check;
    if (found !== 'ok') throw new FaultyDatabase(String(found));
    return namesIn(database);
  } finally {
    database.close();
  }
}

export function filesNamedNow(file: string): string[] {
  const database = new DatabaseSync(file, { timeout: 5000 });
  try {
    database.exec('PRAGMA query_only = ON');
    return namesIn(database);
  } finally {
    database.close();
  }
}

const namesIn = (database: DatabaseSync): string[] =>
  database
    .prepare('SELECT id FROM layer_files UNION SELECT file FROM protected_files')
    .all()
    .map(({ id }) => String(id));
