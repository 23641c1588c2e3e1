// What operators are answered about feedback.
import { exactOptional, literal, maxLength, multipleOf, object, picklist, pipe, regex, string } from 'valibot';
import {
  TICKET_NOTE_LENGTH,
  TICKET_SEARCH_LENGTH,
  TICKET_STATES,
  type TICKETS_ACTIONS,
  TICKETS_PAGE,
  type TicketsActions,
} from '../../app/shared/console/tickets-actions.ts';
import type { Ground } from '../endpoint.ts';
import { offset } from '../schemas.ts';
import { seconds } from '../seconds.ts';
import type { Area } from './console-answers.ts';

const ticket = pipe(string(), regex(/^[0-9a-f]{24}$/));
const handled = { status: picklist(TICKET_STATES), note: pipe(string(), maxLength(TICKET_NOTE_LENGTH)) };

export function ticketsArea({ clock, feedback }: Ground): Area<TicketsActions, typeof TICKETS_ACTIONS> {
  const { desk, schedule } = feedback;
  return {
    health: {
      async tickets() {
        const checkedAt = seconds(clock.now());
        const { open } = await desk.waiting();
        return open > 0
          ? { health: 'attention', checkedAt, message: `Offenes Feedback: ${open}` }
          : { health: 'ok', checkedAt };
      },
    },
    answers: {
      'admin-tickets': {
        takes: object({
          offset: pipe(offset, multipleOf(TICKETS_PAGE)),
          search: exactOptional(pipe(string(), maxLength(TICKET_SEARCH_LENGTH))),
          status: exactOptional(picklist(['all', ...TICKET_STATES])),
        }),
        async run({ offset, search = '', status = 'all' }, { rights }) {
          const mayReadFacts = rights.effective['admin-ticket-detail'];
          const [found, counts] = await Promise.all([
            desk.list({ offset, search, status, mayReadFacts }),
            desk.counts(),
          ]);
          const { ok, at } = schedule.last;
          return { ...found, worker: { ok, at: at === null ? null : seconds(at) }, counts };
        },
      },
      'admin-ticket-detail': {
        takes: object({ id: ticket }),
        run: async ({ id }) => ({ events: await desk.history(id) }),
      },
      'admin-ticket-image': { takes: object({ id: ticket }), run: async ({ id }) => ({ image: await desk.image(id) }) },
      'admin-ticket-update': {
        takes: object({
          kind: literal('feedback'),
          id: ticket,
          ...handled,
          seen: exactOptional(object(handled)),
        }),
        run(wanted, operator) {
          desk.update(wanted, operator);
          return {};
        },
      },
    },
  };
}
