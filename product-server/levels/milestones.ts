// How others hear of a new level: on the member's timeline, and among everybody's news.
import type { RecentItem } from '../../app/shared/layers/layer-actions.ts';
import type { LevelAccess } from '../../app/shared/levels/features.ts';
import { guideAt } from '../../app/shared/levels/level-state.ts';
import { groupOf, markOf, pointsFor } from '../../app/shared/levels/levels.ts';
import type { ProfilePost } from '../../app/shared/people/profile.ts';
import type { Ground } from '../endpoint.ts';
import { displayNameOf } from '../public-profile.ts';
import { seconds } from '../seconds.ts';
import { LEVEL_UPS } from './level-ups.ts';

const opensGroup = (level: number) => groupOf(level).from === level;

/** What a post tells of the level that it stands for, if it does. */
export function milestoneIn(level: unknown): Pick<ProfilePost, 'milestone'> {
  if (typeof level !== 'number') return {};
  const { name, color } = groupOf(level);
  return { milestone: { color, groupChanged: opensGroup(level), group: { name } } };
}

const SILENT = `(SELECT record ->> '$.enabled' FROM settings WHERE name = '${LEVEL_UPS}') IS 0`;
/** For queries: the level that the post `item` tells of, if anybody may hear of levels now. */
export const LEVEL = `(SELECT level FROM level_milestones WHERE post = item.id AND NOT ${SILENT})`;
/** For queries: the post `item` tells of a level and nothing else, and nobody may hear of that now. */
export const ONLY_SILENCED = `(item.body = '' AND ${SILENT} AND item.id IN (SELECT post FROM level_milestones))`;

/** This is asked every second: a CROSS JOIN goes from the newest to their posts, and never through all posts. */
const NEWEST = `SELECT author, post, level, created FROM level_milestones CROSS JOIN people_posts ON id = post
  WHERE news AND audience = 'public' AND NOT ${SILENT} ORDER BY level_milestones.number DESC LIMIT 3`;

const featuresAt = (level: number, access: LevelAccess) =>
  guideAt(pointsFor(level), 0, undefined, access).progress.roadmap.features.filter(({ enabled }) => enabled);

export async function newestMilestones({
  search,
  accounts,
  people,
  membership,
  levels,
}: Pick<Ground, 'search' | 'accounts' | 'people' | 'membership' | 'levels'>): Promise<
  { readonly author: string; readonly item: RecentItem }[]
> {
  const access = levels.access.setting.now().values;
  return (await search(NEWEST)).flatMap(({ author, post, level, created }) => {
    const account = accounts.find(String(author));
    if (!account) return [];
    const reached = Number(level);
    const earlierLabels = featuresAt(reached - 1, access).map(({ label }) => label);
    const item: RecentItem = {
      type: 'level',
      id: String(post),
      url: '',
      title: displayNameOf(account, people.profiles.of(account), membership.badges.of(account.id)),
      layerTitle: '',
      created: seconds(created),
      user: account.id,
      achievement: {
        groupChanged: opensGroup(reached),
        achievements: [{ label: markOf(reached).name }],
        newFeatures: featuresAt(reached, access)
          .filter(({ label }) => !earlierLabels.includes(label))
          .map(({ label }) => ({ label })),
      },
    };
    return [{ author: account.id, item }];
  });
}
