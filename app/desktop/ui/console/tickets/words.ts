// What tickets are called by operators. A word that this console doesn't know is shown as it comes.
import type { TicketFilter, TicketState } from '../../../../shared/console/tickets-actions.ts';
import { CATEGORY_NAMES } from '../../../../shared/support/feedback.ts';

export const STATES: Readonly<Record<TicketState, string>> = {
  open: 'Offen',
  working: 'In Bearbeitung',
  resolved: 'Erledigt',
};
export const FILTERS: Readonly<Record<TicketFilter, string>> = { all: 'Alle', ...STATES };

export const categoryName = (category: string): string =>
  Object.hasOwn(CATEGORY_NAMES, category) ? CATEGORY_NAMES[category as keyof typeof CATEGORY_NAMES] : category;
