// What the endpoint answers about reports, and about who may tidy up.
import { check, exactOptional, maxLength, object, picklist, pipe, regex, string, trim, union } from 'valibot';
import { SHARE_KINDS } from '../../app/shared/addresses/share-target.ts';
import {
  MODERATION_ACTIONS,
  MODERATION_KINDS,
  type ModerationActions,
  PUBLIC_VIEWS,
  REPORT_DETAILS,
  SEARCH_LENGTH,
} from '../../app/shared/moderation/moderation-actions.ts';
import { PUBLIC_KINDS } from '../../app/shared/moderation/public-parts.ts';
import { REPORT_CATEGORIES } from '../../app/shared/moderation/report-reasons.ts';
import type { Text } from '../../app/shared/texts/sources.ts';
import type { Answers } from '../actions.ts';
import type { OperatorAnswers } from '../console/operators.ts';
import { forOperators, type Ground } from '../endpoint.ts';
import { id, layerId, offset } from '../schemas.ts';
import { seconds } from '../seconds.ts';
import { createOverview } from './overview.ts';
import { createPublished } from './published.ts';
import { createRemoveContent } from './remove-content.ts';
import { createReportClosing } from './report-handling.ts';
import { createReporting } from './reports.ts';
import { scopeOf } from './scope.ts';

const reportFields = {
  category: picklist(REPORT_CATEGORIES),
  details: pipe(
    string(),
    trim(),
    check(
      ({ length }) => length >= REPORT_DETAILS.least && length <= REPORT_DETAILS.most,
      'Bitte beschreibe den Grund mit 10 bis 2.000 Zeichen.' satisfies Text,
    ),
  ),
  requestId: id,
};

const { 'moderation-list': list, 'moderation-delete': remove } = MODERATION_ACTIONS;
const BY_RIGHT = { 'moderation-list': list, 'moderation-delete': remove };

const view = picklist(PUBLIC_VIEWS);
/** When the last thing on the page before was published, and its id. */
const cursor = pipe(string(), regex(/^(?:\d{1,16}-[0-9a-f]{32})?$/));

type ByRight = Pick<ModerationActions, keyof typeof BY_RIGHT>;

export function listAnswer(ground: Ground): OperatorAnswers<ByRight, typeof BY_RIGHT>['moderation-list'] {
  const published = createPublished(ground);
  return {
    takes: union([
      object({
        kind: picklist(MODERATION_KINDS),
        offset,
        targetKind: exactOptional(string()),
        target: exactOptional(string()),
      }),
      object({ kind: view, id }),
      object({ kind: view, cursor, search: pipe(string(), maxLength(SEARCH_LENGTH)) }),
    ]),
    run: (wanted, operator) => published(wanted, scopeOf(operator)),
  };
}

export function moderationAnswers(ground: Ground): Answers<ModerationActions, typeof MODERATION_ACTIONS> {
  const report = createReporting(ground);
  const removeContent = createRemoveContent(ground, createReportClosing(ground));
  const overview = createOverview(ground);
  ground.copies.files.checkPending().catch(console.error);
  ground.copies.restorable.clearAll().catch(console.error);
  return {
    'content-report': {
      takes: object({ kind: picklist(SHARE_KINDS), target: string(), ...reportFields }),
      run: report,
    },
    // Both reports have one store: a profile that is reported both ways is reported once.
    'profile-report': {
      takes: object({ user: id, ...reportFields }),
      run: ({ user, ...what }, reporter) => report({ kind: 'user', target: user, ...what }, reporter),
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
    ...ground.operators.answers<ByRight, typeof BY_RIGHT>(BY_RIGHT, {
      'moderation-list': listAnswer(forOperators(ground)),
      'moderation-delete': {
        takes: object({ kind: picklist(PUBLIC_KINDS), id, room: exactOptional(layerId) }),
        about: ({ kind, id }) => ({ kind, id }),
        run({ kind, id }, operator) {
          const target = { kind, id };
          removeContent(target, operator);
          operator.log(target, {}, { deleted: true });
          return { deleted: true };
        },
      },
    }),
  };
}
