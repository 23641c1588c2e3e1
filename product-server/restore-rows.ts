// Restores rows that were deleted and kept: they come back into their table, where they were in its order.
import type { DatabaseSync, SQLInputValue, StatementSync } from 'node:sqlite';

export type DeletedRow = Readonly<Record<string, unknown>>;

/**
 * Columns that an older row lacks are as for a new one. `rowid` or `number` tell its place, unless another row has got
 * that since then.
 */
export function createRestoreRows(database: DatabaseSync, table: string): (row: DeletedRow) => void {
  const columns = database
    .prepare(`SELECT name FROM pragma_table_info('${table}') WHERE name <> 'number'`)
    .all()
    .map(({ name }) => String(name));
  const statements = new Map<string, StatementSync>();
  return (row) => {
    const knownColumns = columns.filter((name) => Object.hasOwn(row, name));
    const names = knownColumns.join(', ');
    const insert =
      statements.get(names) ??
      database.prepare(`INSERT INTO ${table} (rowid, ${names})
        SELECT iif(EXISTS (SELECT 1 FROM ${table} WHERE rowid = ?1), NULL, ?1), ${knownColumns.map(() => '?').join(', ')}`);
    statements.set(names, insert);
    insert.run(
      (row.number ?? row.rowid ?? null) as number | null,
      ...knownColumns.map((name) => row[name] as SQLInputValue),
    );
  };
}
