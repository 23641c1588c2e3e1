// What people think of pages, posts and each other. A person counts once, with the mean of what they judged.
import { CRITERIA, type RatedKind, type RatingSummary } from '../../app/shared/layers/ratings.ts';
import type { Ground } from '../endpoint.ts';
import { inTransaction } from '../migrations.ts';

export interface RatedTarget {
  readonly kind: RatedKind;
  readonly target: string;
}

export interface Ratings {
  /** These stars take the place of what the account judged before. */
  rate(what: RatedTarget, account: string, values: Readonly<Record<string, number>>): void;
  mine(what: RatedTarget, account: string): Readonly<Record<string, number>>;
  /** Gives the mean of one person, rounded; nothing when they judged nothing. */
  starsOf(what: RatedTarget, account: string): number | undefined;
  /** Every criterion that the account judged there gets these stars. */
  level(what: RatedTarget, account: string, stars: number): void;
  forget(account: string): void;
}

export function openRatings({ database }: Pick<Ground, 'database'>): Ratings {
  const PLACE = 'kind = ? AND target = ? AND account = ?';
  const insert = database.prepare('INSERT INTO layer_ratings VALUES (?, ?, ?, ?, ?)');
  const remove = database.prepare(`DELETE FROM layer_ratings WHERE ${PLACE}`);
  const findMine = database.prepare(`SELECT criterion, stars FROM layer_ratings WHERE ${PLACE}`);
  const mean = database.prepare(`SELECT avg(stars) AS stars FROM layer_ratings WHERE ${PLACE}`);
  const level = database.prepare(`UPDATE layer_ratings SET stars = ? WHERE ${PLACE}`);
  const removeAbout = database.prepare("DELETE FROM layer_ratings WHERE kind = 'user' AND target = ?");
  const touchPage = database.prepare('UPDATE layers SET revision = revision + 1 WHERE id = ?');
  const touchItem = database.prepare(
    'UPDATE layers SET revision = revision + 1 WHERE id = (SELECT layer FROM layer_contents WHERE id = ?)',
  );
  /** The readers' windows learn of the change by the page's revision. */
  const touch = ({ kind, target }: RatedTarget) => {
    if (kind === 'website') touchPage.run(target);
    if (kind === 'content') touchItem.run(target);
  };
  return {
    rate(what, account, values) {
      const { kind, target } = what;
      inTransaction(database, () => {
        remove.run(kind, target, account);
        for (const [criterion, stars] of Object.entries(values)) insert.run(kind, target, account, criterion, stars);
        touch(what);
      });
    },
    mine: ({ kind, target }, account) =>
      Object.fromEntries(
        findMine.all(kind, target, account).map(({ criterion, stars }) => [String(criterion), Number(stars)]),
      ),
    starsOf({ kind, target }, account) {
      const stars = mean.get(kind, target, account)?.stars;
      return stars === null || stars === undefined ? undefined : Math.round(Number(stars));
    },
    level(what, account, stars) {
      level.run(stars, what.kind, what.target, account);
      touch(what);
    },
    // What the account thought of others goes with its own row.
    forget: (account) => void removeAbout.run(account),
  };
}

const AMONG = '(kind, target) IN (SELECT value ->> 0, value ->> 1 FROM json_each(?))';
const PEOPLE = `SELECT kind, target, count(*) AS count, avg(stars) AS average FROM
  (SELECT kind, target, avg(stars) AS stars FROM layer_ratings WHERE ${AMONG} GROUP BY kind, target, account)
  GROUP BY kind, target`;
const EACH = `SELECT kind, target, criterion, count(*) AS count, avg(stars) AS average FROM layer_ratings
  WHERE ${AMONG} GROUP BY kind, target, criterion`;

/** Finds the stars of all of them at once. */
export async function summariesOf(
  search: Ground['search'],
  all: readonly RatedTarget[],
): Promise<(kind: RatedKind, target: string) => RatingSummary> {
  const wanted = JSON.stringify(all.map(({ kind, target }) => [kind, target]));
  const [people, each] = await Promise.all([search(PEOPLE, wanted), search(EACH, wanted)]);
  const keyOf = (row: Readonly<Record<string, unknown>>) => `${row.kind} ${row.target} ${row.criterion ?? ''}`;
  const rows = new Map([...people, ...each].map((row) => [keyOf(row), row]));
  const figures = (kind: string, target: string, criterion = '') => {
    const row = rows.get(keyOf({ kind, target, criterion }));
    return { count: Number(row?.count ?? 0), average: Number(row?.average ?? 0) };
  };
  return (kind, target) => ({
    ...figures(kind, target),
    dimensions: Object.entries(CRITERIA[kind]).map(([key, criterion]) => ({
      key,
      ...criterion,
      ...figures(kind, target, key),
    })),
    mine: {},
  });
}
