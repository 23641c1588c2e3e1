// Texts are kept as they are searched, too (`small`). What was written before İ counted as an i gets that form here.
import type { DatabaseSync } from 'node:sqlite';
import { inPieces } from './in-pieces.ts';

const PIECE = 200;

/** Renews the texts of a table with the columns `number` and `words`. `progress` remembers how far it came. */
export function renewWords(database: DatabaseSync, table: string, progress: string): void {
  const renew = database.prepare(`UPDATE ${table} SET words = replace(words, 'i' || char(0x307), 'i')
    WHERE number >= ? AND number < ? AND instr(words, 'i' || char(0x307)) > 0`);
  inPieces(database, progress, (below) => {
    const from = Math.max(0, below - PIECE);
    renew.run(from, below);
    return from;
  });
}
