// What people report from the app, the newest first.
import { html, type TemplateResult } from 'lit-html';
import { number, toTheMinute } from '../../../../shared/console/formats.ts';
import {
  type FeedbackTicket,
  TICKET_SEARCH_LENGTH,
  TICKET_STATE_NAMES,
  TICKETS_PAGE,
} from '../../../../shared/console/tickets-actions.ts';
import { categoryName } from '../../../../shared/support/feedback.ts';
import { filters } from '../blocks/filters.ts';
import { pager, placed } from '../blocks/pager.ts';
import { nothingHere, panel } from '../blocks/panel.ts';
import { type BadgeKind, badge } from '../blocks/signs.ts';
import { table } from '../blocks/table.ts';
import { type Open, type Page, view } from '../page.ts';
import { openTicket } from './open-ticket.ts';
import { ticketFilter } from './ticket-filter.ts';

const BEGINNING = 150;
const PRIORITIES: Readonly<Record<string, unknown>> = {
  high: html`<b class="high">Hoch</b>`,
  normal: 'Normal',
  low: 'Niedrig',
};
const SIGNS: Readonly<Record<string, BadgeKind>> = { open: 'attention', working: 'working' };

const cells = (page: Page, ticket: FeedbackTicket): unknown[] => {
  const { created_at, category, body, analysis, status } = ticket;
  return [
    toTheMinute(created_at),
    categoryName(category),
    body.slice(0, BEGINNING),
    PRIORITIES[analysis?.priority ?? ''] ?? 'Auswertung offen',
    status === 'resolved' ? TICKET_STATE_NAMES.resolved : badge(TICKET_STATE_NAMES[status] ?? status, SIGNS[status]),
    html`<button type="button" class="btn line small" @click=${() => openTicket(page, ticket)}>Öffnen</button>`,
  ];
};

const list = (page: Page, items: readonly FeedbackTicket[]): TemplateResult =>
  table(
    ['Zeit', 'Bereich', 'Nachricht', 'Priorität', 'Status', 'Aktion'],
    items.map((ticket) => ({ key: ticket.id, cells: cells(page, ticket), done: ticket.status === 'resolved' })),
    { look: 'list dense' },
  );

export const open: Open = (page) => {
  let offset = 0;
  const go = (next: number) => {
    offset = next;
    return page.refresh();
  };
  return view({
    load: () => placed(offset, page.ask('admin-tickets', { ...ticketFilter, offset })),
    draw: ({ items, more, worker, counts, offset: shown }) => html`${filters({
      search: { label: 'Feedback durchsuchen', placeholder: 'Feedback durchsuchen', length: TICKET_SEARCH_LENGTH },
      choices: [
        { name: 'status', label: 'Status', options: { all: 'Alle', ...TICKET_STATE_NAMES }, list: true, waits: true },
      ],
      values: ticketFilter,
      note: counts.map(({ status, count }) => `${TICKET_STATE_NAMES[status] ?? status}: ${number(count)}`).join(' · '),
      change(values) {
        Object.assign(ticketFilter, values);
        return go(0);
      },
    })}
    ${panel(
      {
        title: 'Feedback aus der App',
        detail: `Serververarbeitung: ${worker?.ok === true ? 'erfolgreich' : 'noch nicht bestätigt'} · ${toTheMinute(worker?.at)} · Vorprüfungen erfolgen ohne laufenden PC.`,
      },
      items.length > 0
        ? list(page, items)
        : nothingHere(
            ticketFilter.search || ticketFilter.status !== 'all'
              ? 'Keine passenden Rückmeldungen.'
              : 'Noch keine Rückmeldungen.',
          ),
    )}
    ${pager(shown, more, TICKETS_PAGE, go)}`,
  });
};
