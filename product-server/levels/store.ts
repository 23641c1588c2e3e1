// How far each member has come, and what they made of it.
import { object } from 'valibot';
import {
  type FavouriteCollection,
  guideAt,
  type LevelSettings,
  type ShowcasePlace,
  type XpState,
} from '../../app/shared/levels/level-state.ts';
import {
  benefitsOf,
  HIGHEST_LEVEL,
  LEVEL_NAMES,
  type LevelMark,
  levelFor,
  markOf,
  standingAt,
} from '../../app/shared/levels/levels.ts';
import { FIRST_WEIGHTS, POINTS_KINDS, type Weights } from '../../app/shared/levels/points.ts';
import type { Audience, OpenProfile } from '../../app/shared/people/profile.ts';
import { createCache } from '../cache.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { inTransaction } from '../migrations.ts';
import { whole } from '../schemas.ts';
import { seconds } from '../seconds.ts';
import type { Setting } from '../settings.ts';
import { type AccessByLevel, openAccessByLevel } from './access.ts';
import { type LevelUps, openLevelUps } from './level-ups.ts';
import { bookPoints } from './tables.ts';

export interface LevelStore {
  markOf(account: string): LevelMark;
  /** What stands on the account's profile, for a reader with these audiences. */
  shownOn(account: string, reader: string | undefined, audiences: readonly Audience[]): ShownLevel;
  stateOf(account: string): XpState;
  /** Refuses what the member's level doesn't bring yet. */
  change(account: string, changes: Partial<LevelSettings>): void;
  /**
   * Tells whether the member hadn't confirmed this level yet. If so, the timeline tells of it, unless the member is
   * hidden, or doesn't want that.
   */
  confirm(account: string, level: number, isHidden: boolean): boolean;
  /** Counts all levels as confirmed: nobody congratulates on any, now or later. */
  keepQuiet(account: string): void;
  /** Books a thing of a kind. It counts once, however often it is done. */
  book(account: string, kind: string, thing?: string): void;
  /** The things that were booked of a kind. */
  booked(account: string, kind: string): readonly string[];
  /** How many points each kind brings from now on. */
  readonly weights: Setting<Weights>;
  readonly levelUps: LevelUps;
  readonly access: AccessByLevel;
}

type ShownLevel = Pick<OpenProfile, 'progress' | 'rewards'>;

const WEIGHTS = object(Object.fromEntries(POINTS_KINDS.map(({ kind, maximum }) => [kind, whole(0, maximum)])));
const WORK_LABELS: Readonly<Record<string, string>> = Object.fromEntries(
  POINTS_KINDS.filter(({ group, status }) => group === 'work' && !status).map(({ kind, label }) => [kind, label]),
);

const START: LevelSettings = { title: null, mail: false, publicMilestones: true, collections: [], showcase: [] };
const tooFew = () => new Refused('Dafür reicht deine Stufe noch nicht.', 403);

/** How many entries of their work for the service members see. */
const WORK_SHOWN = 30;
/** People whose level is remembered: it stands at their name wherever that does. */
const MOST_KNOWN = 20_000;

export function openLevelStore(ground: Pick<Ground, 'database' | 'clock' | 'people' | 'settings'>): LevelStore {
  const { database, clock, settings } = ground;
  const weights = settings.of('xp', WEIGHTS, FIRST_WEIGHTS) as Setting<Weights>;
  // A kind without a weight is only remembered.
  bookPoints(database, clock, (kind) => weights.now().values[kind] ?? 0);
  const levelUps = openLevelUps(ground);
  const access = openAccessByLevel(ground);
  const guide = (points: number, today?: number) =>
    guideAt(points, today, weights.now().values, access.setting.now().values);
  const find = database.prepare(
    'SELECT points, iif(day = level_day(), today, 0) AS today, seen, settings FROM level_members WHERE account = ?',
  );
  const write = database.prepare('UPDATE level_members SET settings = ? WHERE account = ?');
  const saveSeen = database.prepare('UPDATE level_members SET seen = ? WHERE account = ?');
  const book = database.prepare('INSERT INTO level_earnings (account, kind, thing) VALUES (?, ?, ?)');
  const booked = database.prepare('SELECT thing FROM level_points WHERE account = ? AND kind = ?');
  const workOf = database.prepare(
    `SELECT at, points, kind FROM level_points WHERE account = ? AND kind IN (SELECT value FROM json_each(?))
      ORDER BY at DESC LIMIT ${WORK_SHOWN}`,
  );

  function memberIn(account: string) {
    const { points = 0, today = 0, seen = 0, settings = '{}' } = find.get(account) ?? {};
    const own: LevelSettings = { ...START, ...JSON.parse(String(settings)) };
    return {
      points: Number(points),
      today: Number(today),
      level: levelFor(Number(points)),
      seen: Number(seen),
      settings: own,
    };
  }
  const { get: levelMark } = createCache(database, {
    most: MOST_KNOWN,
    changes: [
      { table: 'level_members', at: 'INSERT', keys: ['new.account'] },
      { table: 'level_members', at: 'UPDATE OF points', keys: ['new.account'] },
      { table: 'level_members', at: 'DELETE', keys: ['old.account'] },
    ],
    find: (account) => markOf(memberIn(account).level),
  });
  const shownPlace = ({ label, url, note }: ShowcasePlace) => ({ label, url, note });
  const fits = (list: readonly (FavouriteCollection | ShowcasePlace)[] | undefined, most: number) =>
    (list?.length ?? 0) <= most;

  return {
    markOf: levelMark,
    shownOn(account, reader, audiences) {
      const { points, settings } = memberIn(account);
      const progress = reader ? standingAt(points) : { ...standingAt(points), guide: guide(0) };
      const showcase = settings.showcase.filter(({ audience }) => audiences.includes(audience)).map(shownPlace);
      if (settings.title !== null) return { progress, rewards: { title: LEVEL_NAMES[settings.title] ?? '', showcase } };
      return showcase.length > 0 ? { progress, rewards: { showcase } } : { progress };
    },
    stateOf(account) {
      const { points, today, level, seen, settings } = memberIn(account);
      return {
        ...guide(points, today),
        settings,
        benefits: benefitsOf(level),
        pending: Array.from({ length: Math.max(0, level - seen) }, (_, index) => seen + 1 + index),
        workRules: false,
        work: workOf.all(account, JSON.stringify(Object.keys(WORK_LABELS))).map(({ at, points, kind }) => ({
          created: seconds(at),
          points: Number(points),
          note: WORK_LABELS[String(kind)] ?? '',
        })),
      };
    },
    change(account, changes) {
      const { level, settings } = memberIn(account);
      const benefits = benefitsOf(level);
      const { title = settings.title, collections, showcase } = changes;
      if ((title ?? 0) > level) throw tooFew();
      if (!fits(collections, benefits.collections) || !fits(showcase, benefits.showcase)) throw tooFew();
      // Members who keep the name of their own level keep rising with it.
      const next = { ...settings, ...changes, title: title === level ? null : title };
      write.run(JSON.stringify(next), account);
    },
    confirm(account, confirmedLevel, isHidden) {
      const { level, seen, settings } = memberIn(account);
      if (confirmedLevel > level) throw tooFew();
      if (confirmedLevel <= seen) return false;
      inTransaction(database, () => {
        saveSeen.run(confirmedLevel, account);
        const reached = Array.from({ length: confirmedLevel - seen }, (_, index) => seen + 1 + index);
        const isTold = !isHidden && settings.publicMilestones && levelUps.setting.now().values.enabled;
        if (isTold) levelUps.tell(account, reached, confirmedLevel);
        else levelUps.keepQuiet(account, reached, isHidden);
      });
      return true;
    },
    keepQuiet: (account) => void saveSeen.run(HIGHEST_LEVEL, account),
    book: (account, kind, thing = '') => void book.run(account, kind, thing),
    booked: (account, kind) => booked.all(account, kind).map(({ thing }) => String(thing)),
    weights,
    levelUps,
    access,
  };
}
