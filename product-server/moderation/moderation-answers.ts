// What the endpoint answers about reports, and about who may tidy up.
import { check, exactOptional, object, picklist, pipe, string, transform } from 'valibot';
import { SHARE_KINDS } from '../../app/shared/addresses/share-target.ts';
import {
  MODERATION_ACTIONS,
  MODERATION_KINDS,
  type ModerationActions,
  REPORT_CATEGORIES,
  REPORT_DETAILS,
} from '../../app/shared/moderation/moderation-actions.ts';
import type { Text } from '../../app/shared/texts/sources.ts';
import type { Answers } from '../actions.ts';
import type { Ground } from '../endpoint.ts';
import { seconds } from '../seconds.ts';
import { id, offset } from '../shapes.ts';
import { createOverview } from './overview.ts';
import { openReports } from './reports.ts';
import { createTidying } from './tidying.ts';

const report = {
  category: picklist(REPORT_CATEGORIES),
  details: pipe(
    string(),
    transform((text) => text.trim()),
    check(
      ({ length }) => length >= REPORT_DETAILS.least && length <= REPORT_DETAILS.most,
      'Bitte beschreibe den Grund mit 10 bis 2.000 Zeichen.' satisfies Text,
    ),
  ),
  requestId: id,
};

const TIDYING = { 'moderation-delete': MODERATION_ACTIONS['moderation-delete'] };

export function moderationAnswers(ground: Ground): Answers<ModerationActions, typeof MODERATION_ACTIONS> {
  const reports = openReports(ground);
  const tidying = createTidying(ground);
  const overview = createOverview(ground);
  return {
    'content-report': {
      takes: object({ kind: picklist(SHARE_KINDS), target: string(), ...report }),
      run: (what, { member }) => reports.add(what, member),
    },
    // One store for both: a profile that is reported both ways is reported once.
    'profile-report': {
      takes: object({ user: id, ...report }),
      run: ({ user, ...what }, { member }) => reports.add({ kind: 'user', target: user, ...what }, member),
    },
    'moderation-status': {
      takes: object({}),
      run(_, { member }) {
        const { role, effective } = ground.operators.rightsOf(member);
        return { allowed: effective['moderation-delete'], role, administration: role !== 'user' };
      },
    },
    'moderation-overview': { takes: object({}), run: overview },
    'moderation-apps': {
      takes: object({}),
      run: () => ({ ...ground.connections.apps.now(), checkedAt: seconds(ground.clock.now()) }),
    },
    'moderation-list': {
      takes: object({
        kind: picklist(MODERATION_KINDS),
        offset,
        targetKind: exactOptional(string()),
        target: exactOptional(string()),
      }),
      run: tidying.list,
    },
    ...ground.operators.answers<Pick<ModerationActions, 'moderation-delete'>, typeof TIDYING>(TIDYING, {
      'moderation-delete': {
        takes: object({ kind: picklist(MODERATION_KINDS), id }),
        run({ kind, id }, operator) {
          tidying.remove(kind, id, operator);
          return {};
        },
      },
    }),
  };
}
