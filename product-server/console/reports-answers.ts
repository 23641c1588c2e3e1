// What operators are answered about reports.
import { exactOptional, maxLength, object, picklist, pipe, regex, string } from 'valibot';
import {
  NOTE_LENGTH,
  REPORT_FILTERS,
  REPORT_STATES,
  type REPORTS_ACTIONS,
  type ReportsActions,
} from '../../app/shared/console/reports-actions.ts';
import { REPORT_CATEGORIES, REPORT_REASONS } from '../../app/shared/moderation/report-reasons.ts';
import type { Ground } from '../endpoint.ts';
import { createRemoveContent } from '../moderation/remove-content.ts';
import { createReportCards } from '../moderation/report-cards.ts';
import { createReportClosing, createReportHandling } from '../moderation/report-handling.ts';
import { scopeOf } from '../moderation/scope.ts';
import { id, layerId } from '../schemas.ts';
import { seconds } from '../seconds.ts';
import type { Area } from './console-answers.ts';

const reportKey = { source: pipe(string(), maxLength(100)), id };
const seenReport = { ...reportKey, version: pipe(string(), maxLength(100)) };
const staffNote = pipe(string(), maxLength(NOTE_LENGTH));
/** The place of the last row before: its weight, and its number. */
const cursor = pipe(string(), regex(/^(?:\d{1,15}(?:-\d{1,15}){3})?$/));
/** How many reports waited when somebody looked. */
const othersSeen = exactOptional(pipe(string(), regex(/^\d{1,15}(?:-\d{1,15}){2}$/)));

export function reportsArea(ground: Ground): Area<ReportsActions, typeof REPORTS_ACTIONS> {
  const cards = createReportCards(ground);
  const handling = createReportHandling(ground, createRemoveContent(ground, createReportClosing(ground)));
  return {
    health: {
      async reports(operator) {
        const { entries } = await cards.count(scopeOf(operator));
        const checkedAt = seconds(ground.clock.now());
        return entries > 0
          ? { health: 'attention', checkedAt, message: `Offene Meldungen: ${entries}` }
          : { health: 'ok', checkedAt };
      },
    },
    answers: {
      'admin-content-reports': {
        takes: object({
          status: picklist(REPORT_FILTERS),
          category: picklist(['all', ...REPORT_CATEGORIES]),
          cursor,
        }),
        async run(wanted, operator) {
          const [list, waiting] = await Promise.all([cards.list(wanted, operator), cards.count(scopeOf(operator))]);
          return { ...list, categories: REPORT_REASONS, summary: { available: true, ...waiting } };
        },
      },
      'admin-content-report-update': {
        takes: object({ ...seenReport, status: picklist(REPORT_STATES), staffNote, others: othersSeen }),
        run(wanted, operator) {
          handling.update(wanted, operator);
          return {};
        },
      },
      'admin-content-report-delete': {
        takes: object({ ...seenReport, staffNote, requestId: id }),
        about: ({ id }) => ({ kind: 'report', id }),
        run(wanted, operator) {
          handling.remove(wanted, operator);
          return { deleted: true };
        },
      },
      'admin-content-report-chat-detail': { takes: object(seenReport), run: handling.review },
      'admin-content-report-chat-resolve': {
        takes: object({ ...reportKey, room: layerId }),
        run(wanted, operator) {
          handling.resolve(wanted, operator);
          return { deleted: true, resolved: true };
        },
      },
    },
  };
}
