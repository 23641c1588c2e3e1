// Finds words in what stands in Second Layers, also where they are parts of longer ones: the index knows every three
// letters in a row, and with them where they stand.
import type { DatabaseSync } from 'node:sqlite';
import { inPieces } from '../in-pieces.ts';

/** How many rows are taken in at a time: an old database comes piece by piece. */
const PIECE = 20;
/** Longer words are found by their beginning, and then compared whole. */
const MOST_PARTS = 30;

export interface WordIndex {
  /** Until the index is whole, each search goes through everything. */
  isWhole(): boolean;
}

/** Marks that no text has: for the kind of what was written, and for its layer, each three signs long. */
const kindMark = (kind: string) => `\u0001${kind[0]}\u0001`;
function layerMark(layer: string): string {
  const part = (start: number) => 0x10000 + Number.parseInt(layer.slice(start, start + 4), 16);
  return String.fromCodePoint(2, part(0), part(4));
}

/** The text as the index gets it. */
export const indexed = (words: unknown, layer: unknown, kind: unknown): string =>
  `${words}${kindMark(String(kind))}${layerMark(String(layer))}`;

/** Gives what the index has to hold; empty where all of it is too short to be told apart. */
export function partsOf(words: readonly string[], layer = '', kind = 'all'): string {
  const texts = [...words, ...(layer ? [layerMark(layer)] : []), ...(kind === 'all' ? [] : [kindMark(kind)])];
  const parts = texts.flatMap((text) => {
    const signs = Array.from(text);
    return signs.slice(2, MOST_PARTS).map((sign, index) => `${signs[index]}${signs[index + 1]}${sign}`);
  });
  // SQLite would read nothing behind a zero.
  const readable = parts.filter((part) => !part.includes('\0'));
  return [...new Set(readable)].map((part) => `"${part.replaceAll('"', '""')}"`).join(' AND ');
}

export function openWordIndex(database: DatabaseSync): WordIndex {
  const nextRows =
    database.prepare(`SELECT number, indexed(words, layer, iif(comment IS NULL, type, 'comment')) AS words
    FROM layer_words JOIN layer_contents ON id = content WHERE number < ? ORDER BY number DESC LIMIT ${PIECE}`);
  const add = database.prepare('INSERT OR REPLACE INTO layer_index (rowid, words) VALUES (?, ?)');
  const { isDone } = inPieces(database, 'layer_index_from', (below) => {
    const rows = nextRows.all(below);
    for (const { number, words } of rows) add.run(number ?? null, words ?? null);
    return Number(rows.at(-1)?.number ?? 0);
  });
  return { isWhole: isDone };
}
