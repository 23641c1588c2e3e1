// What operators are answered about points: owners see everybody's and set what earns them, all others see their own.
import { boolean, exactOptional, literal, maxLength, number, object, picklist, pipe, record, string } from 'valibot';
import type { POINTS_ACTIONS, PointsActions } from '../../../app/shared/console/points-actions.ts';
import { USERS_SEARCH_LENGTH } from '../../../app/shared/console/users-actions.ts';
import { HIGHEST_LEVEL } from '../../../app/shared/levels/levels.ts';
import { POINTS_KINDS } from '../../../app/shared/levels/points.ts';
import { forbidden } from '../../actions.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import { openIdempotencyKeys } from '../../idempotency.ts';
import { id, offset, whole } from '../../schemas.ts';
import { changedMeanwhile } from '../../settings.ts';
import type { Area } from '../console-answers.ts';
import { createLevelPlans } from './level-plans.ts';
import { createPointsOverview } from './points-overview.ts';

const question = {
  user: id,
  mode: exactOptional(literal('profile-levels')),
  through: exactOptional(whole(1, HIGHEST_LEVEL)),
  ownRequest: exactOptional(boolean()),
};
const MOST = new Map(POINTS_KINDS.map(({ kind, maximum }) => [kind, maximum]));

const noSources = () =>
  Refused.of('Auf diesem Server liegt kein Quellenpaket, das sich abgleichen ließe. Es wurde nichts geändert.', 409);

export function pointsArea(ground: Ground): Area<PointsActions, typeof POINTS_ACTIONS> {
  const { database, levels } = ground;
  const { weights, levelUps } = levels;
  const overview = createPointsOverview(ground);
  const plans = createLevelPlans(ground);
  const madeBefore = openIdempotencyKeys(database);

  return {
    answers: {
      'admin-xp': {
        takes: object({
          search: exactOptional(pipe(string(), maxLength(USERS_SEARCH_LENGTH))),
          offset: exactOptional(offset),
          user: exactOptional(string()),
          ledgerOffset: exactOptional(offset),
        }),
        run({ search = '', offset = 0, user, ledgerOffset = 0 }, { member, rights }) {
          const target = user || member.id;
          if (target !== member.id && rights.role !== 'owner') throw forbidden();
          return overview({ search, offset, user: target, ledgerOffset }, rights.role === 'owner');
        },
      },
      'admin-xp-save': {
        takes: object({
          revision: number(),
          weights: record(picklist(POINTS_KINDS.map(({ kind }) => kind)), whole(0, Number.MAX_SAFE_INTEGER)),
        }),
        run({ revision, weights: wanted }, { log }) {
          const target = { kind: 'setting', id: 'xp' };
          log(target);
          if (Object.entries(wanted).some(([kind, points]) => points > (MOST.get(kind) ?? 0))) {
            throw Refused.of('Bitte die angezeigte Grenze je Aktionsart beachten.');
          }
          const { before, after } = weights.change(revision, wanted);
          log(target, before, after);
          return {};
        },
      },
      'admin-xp-reconcile-plan': {
        takes: object({}),
        run() {
          throw noSources();
        },
      },
      'admin-xp-reconcile-retry': {
        takes: object({ job: string(), revision: number() }),
        run() {
          throw noSources();
        },
      },
      'admin-xp-feed-save': {
        takes: object({ revision: number(), enabled: boolean() }),
        run({ revision, enabled }, { log }) {
          const target = { kind: 'setting', id: 'level-ups' };
          log(target);
          const { before, after } = levelUps.setting.change(revision, { enabled });
          log(target, before, after);
          return {};
        },
      },
      'admin-xp-feed-plan': { takes: object(question), run: (wanted, { member }) => plans.of(wanted, member) },
      'admin-xp-feed-apply': {
        takes: object({ ...question, digest: string(), confirmed: literal(true) }),
        run({ digest, confirmed: _, ...wanted }, { member, log }) {
          const target = { kind: 'user', id: wanted.user };
          log(target);
          // After a lost answer, the same request comes again.
          if (madeBefore.by(member.id, digest) === wanted.user) return {};
          const plan = plans.of(wanted, member);
          if (plan.digest !== digest) throw changedMeanwhile();
          const told = plans.apply(wanted, plan);
          madeBefore.remember(member.id, digest, wanted.user);
          log(target, undefined, { levels: told });
          return {};
        },
      },
    },
  };
}
