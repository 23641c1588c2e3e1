// Work on everything that an old table holds: piece by piece, and everybody is answered in between.
import type { DatabaseSync } from 'node:sqlite';
import { inTransaction } from './migrations.ts';
import { isFull } from './storage.ts';

const PAUSE = 5;
const RETRY = 10_000;

export interface InPieces {
  isDone(): boolean;
}

/**
 * `progress` is the table that remembers the number from which on everything is done: a server that ends in between
 * goes on from there. `piece` does some of what lies below a number, and tells down to which one; 0 is the end.
 */
export function inPieces(database: DatabaseSync, progress: string, piece: (below: number) => number): InPieces {
  const saveNumber = database.prepare(`UPDATE ${progress} SET number = ?`);
  let number = Number(database.prepare(`SELECT number FROM ${progress}`).get()?.number);

  function next(): void {
    if (!database.isOpen) return;
    let pause = PAUSE;
    try {
      number = inTransaction(database, () => {
        const reached = piece(number);
        saveNumber.run(reached);
        return reached;
      });
    } catch (error) {
      if (!isFull(error)) throw error;
      pause = RETRY;
    }
    if (number > 0) setTimeout(next, pause).unref();
  }
  if (number > 0) next();
  return { isDone: () => number === 0 };
}
