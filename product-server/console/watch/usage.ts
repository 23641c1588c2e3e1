// How Tivora is used, as sums: groups so small that one might guess who they are leave the server without a number.
import type { UsageItem } from '../../../app/shared/console/watch-actions.ts';
import { monthsAfter } from '../../../app/shared/months-after.ts';
import { monthOf, USAGE_DIMENSIONS } from '../../../app/shared/usage/usage.ts';
import type { Ground } from '../../endpoint.ts';

const MONTHS = 12;
const SMALL = 5;

export const USAGE_NOTE =
  'Gezählt werden Summen, keine Personen. Wer die Nutzungsstatistik ausgeschaltet hat, zählt nicht mit. Gruppen nach Alter, Geschlecht und Mitgliedsdauer mit weniger als fünf Meldungen bleiben ausgeblendet.';

const isOfPeople = (dimension: string) => (USAGE_DIMENSIONS as readonly string[]).includes(dimension);

/** Groups of ages as members chose them: "18–29", "60+". */
const groupIn = (dimension: string, bucket: string) =>
  dimension === 'age' ? bucket.replace('-', '–').replace('plus', '+') : bucket;

export function createUsageSums({ search, clock }: Pick<Ground, 'search' | 'clock'>): () => Promise<UsageItem[]> {
  return async () => {
    const first = monthOf(monthsAfter(clock.now(), 1 - MONTHS));
    const rows = await search(
      'SELECT * FROM usage_sums WHERE month >= ? ORDER BY month DESC, dimension, bucket',
      first,
    );
    return rows.map((row) => {
      const [year, month] = String(row.month).split('-');
      const dimension = String(row.dimension);
      const about = { month: `${month}.${year}`, dimension, bucket: groupIn(dimension, String(row.bucket)) };
      const samples = Number(row.samples);
      if (isOfPeople(dimension) && samples < SMALL) return { ...about, suppressed: true, samples: null, seconds: null };
      // Nobody measures the time of groups of people.
      return { ...about, suppressed: false, samples, seconds: isOfPeople(dimension) ? null : Number(row.seconds) };
    });
  };
}
