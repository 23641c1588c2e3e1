// What every call of a service outside needs. `functions.ts` tells how it is used.
import type { Ground } from '../endpoint.ts';
import { migrate } from '../migrations.ts';
import { type Calls, openCalls } from './calls.ts';
import { type Keys, openKeys } from './keys.ts';
import { openUses, type Uses } from './uses.ts';

export interface Ai {
  readonly keys: Keys;
  readonly uses: Uses;
  readonly calls: Calls;
}

const STEPS = [
  `CREATE TABLE ai_uses (
    period TEXT NOT NULL, meter TEXT NOT NULL, visitor TEXT NOT NULL, amount INTEGER NOT NULL,
    PRIMARY KEY (period, meter, visitor)
  ) WITHOUT ROWID;
  CREATE TABLE ai_calls (
    purpose TEXT NOT NULL, job TEXT NOT NULL, begun INTEGER NOT NULL, ended INTEGER, outcome TEXT, uses TEXT NOT NULL,
    PRIMARY KEY (purpose, job)
  ) WITHOUT ROWID;
  CREATE INDEX ai_calls_latest ON ai_calls (purpose, begun);`,
];

export const migrateAi = (database: Ground['database']): void => migrate(database, 'ai', STEPS);

export function openAi(
  ground: Pick<Ground, 'database' | 'settings' | 'folder' | 'clock'> & Partial<Pick<Ground, 'settled'>>,
): Ai {
  const uses = openUses(ground);
  return { keys: openKeys(ground), uses, calls: openCalls(ground, uses) };
}
