// Which feedback is listed. The choice outlives a visit of another page.
import type { TicketFilter } from '../../../../shared/console/tickets-actions.ts';

export const ticketFilter: { search: string; status: TicketFilter } = { search: '', status: 'all' };

/** Lists what waits, for anyone who comes from the figure that counts it: first what nobody has begun with. */
export function listWaitingTickets({
  open = 0,
  working = 0,
}: {
  readonly open?: number;
  readonly working?: number;
}): void {
  Object.assign(ticketFilter, { search: '', status: open > 0 ? 'open' : working > 0 ? 'working' : 'all' });
}
