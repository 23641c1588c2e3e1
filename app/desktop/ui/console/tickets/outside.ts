// Puts the analysis of a ticket into a host's own dialogue: `TivoraFeedbackDetail(dialog, ticket, kit)`.
import { render } from 'lit-html';
import type { FeedbackTicket } from '../../../../shared/console/tickets-actions.ts';
import type { Kit } from '../hosted-area.ts';
import { analysisOf, createHistory } from './analysis.ts';

interface HostDialog {
  readonly body: Element;
  readonly open: boolean;
}

export async function TivoraFeedbackDetail(
  dialog: HostDialog,
  ticket: FeedbackTicket,
  { request }: Pick<Kit, 'request'>,
): Promise<void> {
  const place = document.createElement('div');
  const history = createHistory(() => request('admin-ticket-detail', { id: ticket.id }));
  const draw = () => render(analysisOf(ticket, history.now), place);
  draw();
  dialog.body.append(place);
  await history.load();
  if (dialog.open) draw();
}
