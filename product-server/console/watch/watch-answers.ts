// What operators are answered about the service: how it is doing, how it is used, and what its owner asks of it.
import { boolean, exactOptional, literal, maxLength, object, pipe, string } from 'valibot';
import { COMMAND_LENGTH, type WATCH_ACTIONS, type WatchActions } from '../../../app/shared/console/watch-actions.ts';
import { forbidden } from '../../actions.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import type { Area } from '../console-answers.ts';
import { query } from './queries.ts';
import { createReport } from './report.ts';
import { createUsageSums, USAGE_NOTE } from './usage.ts';

const order = object({ command: pipe(string(), maxLength(COMMAND_LENGTH)), confirmed: literal(true) });

export function watchArea(ground: Ground): Area<WatchActions, typeof WATCH_ACTIONS> {
  const { database, command: run } = ground;
  const report = createReport(ground);
  const usage = createUsageSums(ground);

  return {
    answers: {
      'admin-overview': {
        takes: object({ refresh: exactOptional(boolean()) }),
        run: ({ refresh = false }, operator) => report.of(operator, refresh || operator.anew),
      },
      'admin-usage': { takes: object({}), run: async () => ({ note: USAGE_NOTE, items: await usage() }) },
      'admin-sql': {
        takes: order,
        run({ command }) {
          const file = database.location();
          // The disk has no space, so the server keeps its database to itself.
          if (file === null) throw Refused.of('Gerade sind keine Abfragen möglich.', 503);
          return query(file, command);
        },
      },
      'admin-console': {
        takes: order,
        // The log gets its row first, with neither command nor output.
        async first({ command }) {
          if (!run) throw forbidden();
          const said = await run(command);
          return () => said;
        },
      },
    },
    health: { overview: report.health, system: report.health },
  };
}
