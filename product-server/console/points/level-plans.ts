// Telling of levels that were reached without a word: first what would be told, then exactly that.
import type { LevelPlan, PointsActions } from '../../../app/shared/console/points-actions.ts';
import { groupOf, markOf } from '../../../app/shared/levels/levels.ts';
import { type Ground, type Member, Refused } from '../../endpoint.ts';
import { hashOf } from '../../hash.ts';

type PlanRequest = PointsActions['admin-xp-feed-plan']['in'];

export interface LevelPlans {
  of(wanted: PlanRequest, operator: Pick<Member, 'id'>): LevelPlan;
  /** Gives the levels that are told from now on. */
  apply(wanted: PlanRequest, plan: LevelPlan): readonly number[];
}

export function createLevelPlans({
  accounts,
  layers,
  levels,
}: Pick<Ground, 'accounts' | 'layers' | 'levels'>): LevelPlans {
  const { levelUps } = levels;
  return {
    of({ user, mode, through, ownRequest }, operator) {
      const account = accounts.find(user);
      if (!account) throw Refused.of('Dieses Konto gibt es nicht mehr.', 404);
      const { progress, settings } = levels.stateOf(user);
      const { level: currentLevel, points } = progress;
      const lastLevel = through ?? currentLevel;
      if (lastLevel > currentLevel) throw Refused.of('Diese Stufe hat das Konto noch nicht erreicht.', 409);
      // Operators can tell of their own levels in spite of what their account chose, but of nobody else's.
      const isOwn = ownRequest === true && user === operator.id;
      const isShown = settings.publicMilestones && !layers.preferences.isHidden(user);
      const mayTell = (level: number) => isOwn || (isShown && !levelUps.isPrivate(user, level));
      const isNew = (level: number) =>
        level > 0 && levelUps.setting.now().values.enabled && mayTell(level) && !levelUps.has(user, level);
      const levelNumbers = mode === 'profile-levels' ? Array.from({ length: lastLevel }, (_, index) => index + 1) : [];
      const plan = {
        username: account.username,
        points,
        currentLevel,
        users: [{ level: currentLevel, points, eligible: isNew(currentLevel) }],
        posts: levelNumbers.map((level) => ({
          level,
          achievement: { name: markOf(level).name, group: { name: groupOf(level).name } },
          existing: levelUps.has(user, level),
          eligible: isNew(level),
        })),
      };
      const told = mode ? plan.posts : [{ level: currentLevel, eligible: isNew(currentLevel) }];
      return { ...plan, digest: hashOf(JSON.stringify([user, mode ?? 'now', told])) };
    },
    apply({ user, mode }, { posts, users }) {
      const told = (mode ? posts : users).filter(({ eligible }) => eligible).map(({ level }) => level);
      // Only the level that somebody has now is news.
      levelUps.tell(user, told, mode ? undefined : told[0]);
      return told;
    },
  };
}
