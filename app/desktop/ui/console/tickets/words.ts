// What tickets are called by operators.
import type { TicketFilter, TicketState } from '../../../../shared/console/tickets-actions.ts';

export const STATES: Readonly<Record<TicketState, string>> = {
  open: 'Offen',
  working: 'In Bearbeitung',
  resolved: 'Erledigt',
};
export const FILTERS: Readonly<Record<TicketFilter, string>> = { all: 'Alle', ...STATES };
