// What operators are answered about appeals against restrictions.
import { exactOptional, maxLength, object, picklist, pipe, string } from 'valibot';
import {
  ANSWER_LENGTH,
  APPEAL_STATES,
  type APPEALS_ACTIONS,
  type AppealsActions,
} from '../../app/shared/console/appeals-actions.ts';
import { createAnsweringAppeals } from '../account/answering-appeals.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { id } from '../schemas.ts';
import { seconds } from '../seconds.ts';
import type { Area } from './console-answers.ts';

export function appealsArea(ground: Ground): Area<AppealsActions, typeof APPEALS_ACTIONS> {
  const appeals = createAnsweringAppeals(ground);
  return {
    health: {
      async appeals() {
        const open = await appeals.waiting();
        const checkedAt = seconds(ground.clock.now());
        return open > 0
          ? { health: 'attention', checkedAt, message: `Offene Einsprüche: ${open}` }
          : { health: 'ok', checkedAt };
      },
    },
    answers: {
      'admin-appeals': { takes: object({}), run: async () => ({ items: await appeals.list() }) },
      'admin-appeal-update': {
        takes: object({
          id,
          response: pipe(string(), maxLength(ANSWER_LENGTH)),
          status: picklist(APPEAL_STATES),
          revision: exactOptional(string()),
        }),
        run(answer, { log }) {
          const target = { kind: 'appeal', id: answer.id };
          log(target);
          const before = appeals.answer(answer);
          if (before === undefined) throw Refused.of('Diesen Einspruch gibt es nicht mehr.', 404);
          log(target, { status: before }, { status: answer.status });
          return {};
        },
      },
    },
  };
}
