// How far each member has come, and what they made of it.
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
import type { Audience, OpenProfile } from '../../app/shared/people/profile.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { allOrNone } from '../tables.ts';
import { growLevels } from './tables.ts';

export interface LevelStore {
  markOf(account: string): LevelMark;
  /** On the account's profile, for a reader with these audiences. */
  shownOn(account: string, reader: string | undefined, audiences: readonly Audience[]): ShownLevel;
  stateOf(account: string): XpState;
  /** Refuses what the member's level doesn't bring yet. */
  change(account: string, changes: Partial<LevelSettings>): void;
  /** Gives whether that was news. Then the timeline tells of it, unless the member doesn't want that. */
  confirm(account: string, level: number): boolean;
  /** Nobody congratulates on any level, now or later. */
  keepQuiet(account: string): void;
  /** Counts once, however often it is done. */
  book(account: string, kind: string, thing?: string): void;
  /** What was booked of a kind. */
  booked(account: string, kind: string): readonly string[];
}

type ShownLevel = Pick<OpenProfile, 'progress' | 'rewards'>;

const START: LevelSettings = { title: null, mail: false, publicMilestones: true, collections: [], showcase: [] };
const tooFew = () => new Refused('Dafür reicht deine Stufe noch nicht.', 403);

export function openLevelStore({ database, clock, people }: Pick<Ground, 'database' | 'clock' | 'people'>): LevelStore {
  growLevels(database, clock);
  const find = database.prepare(
    'SELECT points, iif(day = level_day(), today, 0) AS today, seen, settings FROM level_members WHERE account = ?',
  );
  const write = database.prepare('UPDATE level_members SET settings = ? WHERE account = ?');
  const see = database.prepare('UPDATE level_members SET seen = ? WHERE account = ?');
  const book = database.prepare('INSERT INTO level_earnings (account, kind, thing) VALUES (?, ?, ?)');
  const booked = database.prepare('SELECT thing FROM level_points WHERE account = ? AND kind = ?');
  const tell = database.prepare('INSERT INTO level_milestones (post, level, news) VALUES (?, ?, ?)');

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
  const shown = ({ label, url, note }: ShowcasePlace) => ({ label, url, note });
  const fits = (list: readonly (FavouriteCollection | ShowcasePlace)[] | undefined, most: number) =>
    (list?.length ?? 0) <= most;

  return {
    markOf: (account) => markOf(memberIn(account).level),
    shownOn(account, reader, audiences) {
      const { points, settings } = memberIn(account);
      const progress = reader ? standingAt(points) : { ...standingAt(points), guide: guideAt(0) };
      const showcase = settings.showcase.filter(({ audience }) => audiences.includes(audience)).map(shown);
      if (settings.title !== null) return { progress, rewards: { title: LEVEL_NAMES[settings.title] ?? '', showcase } };
      return showcase.length > 0 ? { progress, rewards: { showcase } } : { progress };
    },
    stateOf(account) {
      const { points, today, level, seen, settings } = memberIn(account);
      return {
        ...guideAt(points, today),
        settings,
        benefits: benefitsOf(level),
        pending: Array.from({ length: Math.max(0, level - seen) }, (_, index) => seen + 1 + index),
        workRules: false,
        work: [],
      };
    },
    change(account, changes) {
      const { level, settings } = memberIn(account);
      const benefits = benefitsOf(level);
      const { title = settings.title, collections, showcase } = changes;
      if ((title ?? 0) > level) throw tooFew();
      if (!fits(collections, benefits.collections) || !fits(showcase, benefits.showcase)) throw tooFew();
      // Who keeps the name of the own level keeps rising with it.
      const next = { ...settings, ...changes, title: title === level ? null : title };
      write.run(JSON.stringify(next), account);
    },
    confirm(account, wanted) {
      const { level, seen, settings } = memberIn(account);
      if (wanted > level) throw tooFew();
      if (wanted <= seen) return false;
      allOrNone(database, () => {
        see.run(wanted, account);
        if (!settings.publicMilestones) return;
        for (let each = seen + 1; each <= wanted; each++) {
          const post = people.posts.add({ author: account, audience: 'public', body: '' });
          tell.run(post, each, each === wanted ? 1 : 0);
        }
      });
      return true;
    },
    keepQuiet: (account) => void see.run(HIGHEST_LEVEL, account),
    book: (account, kind, thing = '') => void book.run(account, kind, thing),
    booked: (account, kind) => booked.all(account, kind).map(({ thing }) => String(thing)),
  };
}
