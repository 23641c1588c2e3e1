// The voluntary statistics. What comes in is added up at once: no address, no time, no single record stays.
import type { DatabaseSync } from 'node:sqlite';
import { literal, object, picklist, union } from 'valibot';
import { recordIn } from '../../app/shared/is-record.ts';
import {
  MOST_RECORD_SECONDS,
  monthOf,
  USAGE_AREAS,
  USAGE_DIMENSIONS,
  USAGE_GROUPS,
  USAGE_LENGTH,
} from '../../app/shared/usage/usage.ts';
import { check, textOf } from '../actions.ts';
import { type OpenEndpoint, Refused } from '../endpoint.ts';
import { migrate } from '../migrations.ts';
import { whole } from '../schemas.ts';

const STEPS = [
  `CREATE TABLE usage_sums (
    month TEXT NOT NULL, dimension TEXT NOT NULL, bucket TEXT NOT NULL,
    samples INTEGER NOT NULL, seconds INTEGER NOT NULL, PRIMARY KEY (month, dimension, bucket)
  ) WITHOUT ROWID;`,
];

const consent = literal('usage-v1');
const record = union([
  ...USAGE_DIMENSIONS.map((dimension) =>
    object({ consent, dimension: literal(dimension), bucket: picklist(USAGE_GROUPS[dimension]), seconds: literal(0) }),
  ),
  object({
    consent,
    dimension: picklist(['desktop', 'web']),
    bucket: picklist(USAGE_AREAS),
    seconds: whole(1, MOST_RECORD_SECONDS),
  }),
]);

/** The console reads this table, too. */
export const migrateUsage = (database: DatabaseSync): void => migrate(database, 'usage', STEPS);

export const openUsage: OpenEndpoint = ({ database, clock }) => {
  const add = database.prepare(`INSERT INTO usage_sums VALUES (?, ?, ?, 1, ?)
    ON CONFLICT DO UPDATE SET samples = samples + 1, seconds = seconds + excluded.seconds`);
  return {
    path: '/usage.php',
    limit: USAGE_LENGTH,
    async answer({ method, body }) {
      if (method !== 'POST') throw new Refused('Ungültige Anfrage.', 405);
      const { dimension, bucket, seconds } = check(record, recordIn(await textOf(body)));
      add.run(monthOf(clock.now()), dimension, bucket, seconds);
      return { body: { ok: true } };
    },
  };
};
