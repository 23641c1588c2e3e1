// Telling others of new levels: each is told once, whatever becomes of the post that does.
import { boolean, object } from 'valibot';
import type { Ground } from '../endpoint.ts';
import type { Setting } from '../settings.ts';

/** The name of the setting. */
export const LEVEL_UPS = 'level-ups';

export interface LevelUps {
  /** Whether anybody hears of any level at all. */
  readonly setting: Setting<{ readonly enabled: boolean }>;
  has(account: string, level: number): boolean;
  /** Whether the level was reached while the member showed themselves nowhere: that stays their own business. */
  isPrivate(account: string, level: number): boolean;
  /** Levels that were told before stay as they are. `news` is the one that everybody's news tell of. */
  tell(account: string, levels: readonly number[], news?: number): void;
  keepQuiet(account: string, levels: readonly number[], isPrivate: boolean): void;
}

export function openLevelUps({
  database,
  people,
  settings,
}: Pick<Ground, 'database' | 'people' | 'settings'>): LevelUps {
  const find = database.prepare('SELECT 1 FROM level_told WHERE account = ? AND level = ? AND told');
  const remember = database.prepare(
    `INSERT INTO level_told (account, level, told, private) VALUES (?, ?, ?, ?)
      ON CONFLICT DO UPDATE SET told = max(told, excluded.told), private = max(private, excluded.private)`,
  );
  const findPrivate = database.prepare('SELECT 1 FROM level_told WHERE account = ? AND level = ? AND private');
  const tell = database.prepare('INSERT INTO level_milestones (post, level, news) VALUES (?, ?, ?)');

  const levelUps: LevelUps = {
    setting: settings.of(LEVEL_UPS, object({ enabled: boolean() }), { enabled: true }),
    has: (account, level) => find.get(account, level) !== undefined,
    isPrivate: (account, level) => findPrivate.get(account, level) !== undefined,
    tell(account, levels, news) {
      for (const level of levels) {
        if (levelUps.has(account, level)) continue;
        const post = people.posts.add({ author: account, audience: 'public', body: '' });
        tell.run(post, level, level === news ? 1 : 0);
        remember.run(account, level, 1, 0);
      }
    },
    keepQuiet(account, levels, isPrivate) {
      for (const level of levels) remember.run(account, level, 0, isPrivate ? 1 : 0);
    },
  };
  return levelUps;
}
