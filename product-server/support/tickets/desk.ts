// Tickets as operators read them, and what they do about them.
import {
  type FeedbackTicket,
  type ReceiptState,
  TICKET_STATE_NAMES,
  TICKET_STATES,
  TICKETS_PAGE,
  type TicketFilter,
  type TicketState,
  type TicketsActions,
} from '../../../app/shared/console/tickets-actions.ts';
import { searchWords } from '../../../app/shared/search-words.ts';
import { CATEGORY_NAMES, type FeedbackCategory } from '../../../app/shared/support/feedback.ts';
import type { ActingOperator } from '../../console/operators.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import { patternOfLongest, smallHoldsAll } from '../../holds-all.ts';
import { seconds } from '../../seconds.ts';
import { changedMeanwhile } from '../../settings.ts';
import type { TellEvent } from './events.ts';
import type { FeedbackJobs } from './jobs.ts';

export interface Desk {
  list(wanted: {
    readonly offset: number;
    readonly search: string;
    readonly status: TicketFilter;
    /** Facts about the device come with the history. */
    readonly mayReadFacts: boolean;
  }): Promise<Pick<TicketsActions['admin-tickets']['out'], 'items' | 'more'>>;
  counts(): Promise<TicketsActions['admin-tickets']['out']['counts']>;
  /** How many tickets wait for somebody to finish them. */
  waiting(): Promise<{ readonly pending: number; readonly open: number; readonly working: number }>;
  history(id: string): Promise<TicketsActions['admin-ticket-detail']['out']['events']>;
  image(id: string): Promise<string>;
  update(wanted: TicketsActions['admin-ticket-update']['in'], operator: Pick<ActingOperator, 'log'>): void;
}

const WORDS = `concat_ws(' ', ticket, version, email, text, note, '${JSON.stringify(CATEGORY_NAMES)}' ->> category)`;
const FOUND = smallHoldsAll(WORDS, '?2', '?3');
const COUNTS = 'SELECT status, count(*) AS count FROM feedback GROUP BY status';
const EVENTS = `SELECT created AS at, 'Rückmeldung eingegangen' AS detail, 0 AS number FROM feedback WHERE ticket = ?1
  UNION ALL SELECT analysed, 'Nach Regeln beurteilt', 1 FROM feedback WHERE ticket = ?1 AND analysed IS NOT NULL
  UNION ALL SELECT at, detail, number + 2 FROM feedback_events WHERE ticket = ?1 ORDER BY at, number`;

/** The whole list is searched for numbers alone: an index has them, and the last page comes as quickly as the first. */
const page = (status: TicketFilter, isSearch: boolean) => {
  const order = status === 'all' && !isSearch ? 'created' : 'number';
  const conditions = [status === 'all' ? '' : `status = '${status}'`, isSearch ? FOUND : ''].filter(Boolean);
  return `SELECT feedback.*, EXISTS (SELECT 1 FROM feedback_pictures AS shown WHERE shown.ticket = feedback.ticket) AS picture
    FROM feedback WHERE number IN (SELECT number FROM feedback ${conditions.length > 0 ? `WHERE ${conditions.join(' AND ')}` : ''}
      ORDER BY ${order} DESC LIMIT ${TICKETS_PAGE + 1} OFFSET ?1) ORDER BY number DESC`;
};
function ticketIn(row: Readonly<Record<string, unknown>>, mayReadFacts: boolean): FeedbackTicket {
  const { ticket, created, category, text, version, email, picture, status, note, analysis, analysed } = row;
  return {
    id: String(ticket),
    created_at: seconds(created),
    category: category as FeedbackCategory,
    body: String(text),
    version: String(version),
    ...(email !== '' && { email: String(email) }),
    hasImage: picture === 1,
    status: status as TicketState,
    note: String(note),
    ...(analysis !== null && { analysis: JSON.parse(String(analysis)), analyzed_at: seconds(analysed) }),
    ...(mayReadFacts && row.diagnostics !== null && { diagnostics: String(row.diagnostics) }),
    ...(row.receipt !== null && { receipt_state: row.receipt as ReceiptState }),
  };
}

const ticketGone = () => Refused.of('Diese Rückmeldung gibt es nicht mehr.', 404);

export function openDesk(
  { database, search, scan }: Pick<Ground, 'database' | 'search' | 'scan'>,
  jobs: FeedbackJobs,
  tell: TellEvent,
): Desk {
  const byId = database.prepare('SELECT status, note FROM feedback WHERE ticket = ?');
  const update = database.prepare('UPDATE feedback SET status = ?, note = ? WHERE ticket = ?');

  const desk: Desk = {
    async list({ offset, search: words, status, mayReadFacts }) {
      const wanted = searchWords(words);
      const rows = wanted.length
        ? await scan(page(status, true), offset, JSON.stringify(wanted), patternOfLongest(wanted))
        : await search(page(status, false), offset);
      const items = rows.slice(0, TICKETS_PAGE).map((row) => ticketIn(row, mayReadFacts));
      return { items, more: rows.length > TICKETS_PAGE };
    },
    async counts() {
      const rows = await search(COUNTS);
      const counted = new Map(rows.map(({ status, count }) => [status, Number(count)]));
      return TICKET_STATES.map((status) => ({ status, count: counted.get(status) ?? 0 }));
    },
    async waiting() {
      const of = new Map((await desk.counts()).map(({ status, count }) => [status, count]));
      const [open, working] = [of.get('open') ?? 0, of.get('working') ?? 0];
      return { pending: open + working, open, working };
    },
    async history(id) {
      const rows = await search(EVENTS, id);
      if (rows.length === 0) throw ticketGone();
      return rows.map(({ at, detail }) => ({ created: seconds(at), detail: String(detail) }));
    },
    async image(id) {
      const [row] = await search('SELECT png FROM feedback_pictures WHERE ticket = ?', id);
      if (!row) throw Refused.of('Zu dieser Rückmeldung gibt es keinen Screenshot.', 404);
      return `data:image/png;base64,${Buffer.from(row.png as Uint8Array).toString('base64')}`;
    },
    update({ id, status, note: typed, seen }, { log }) {
      const target = { kind: 'feedback', id };
      log(target);
      const before = byId.get(id);
      if (!before) throw ticketGone();
      const [statusBefore, noteBefore] = [before.status as TicketState, String(before.note)];
      const note = typed.trim();
      if (statusBefore !== status || noteBefore !== note) {
        if (seen && (seen.status !== statusBefore || seen.note !== noteBefore)) throw changedMeanwhile();
        update.run(status, note, id);
        if (statusBefore !== status) jobs.close(id, status === 'resolved');
        const moved =
          statusBefore === status ? '' : `${TICKET_STATE_NAMES[status]}, davor ${TICKET_STATE_NAMES[statusBefore]}. `;
        const noted =
          noteBefore === note ? '' : noteBefore ? `Notiz geändert, davor: „${noteBefore}“` : 'Notiz geschrieben.';
        tell(id, `${moved}${noted}`.trim());
      }
      log(target, { status: statusBefore }, { status });
    },
  };
  return desk;
}
