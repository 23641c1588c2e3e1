// One report: what it says, what is known of it, and what operators make of it.
import { html, nothing, type TemplateResult } from 'lit-html';
import { date } from '../../../../shared/console/formats.ts';
import {
  type FeedbackTicket,
  TICKET_NOTE_LENGTH,
  type TicketState,
} from '../../../../shared/console/tickets-actions.ts';
import { categoryName } from '../../../../shared/support/feedback.ts';
import { type Edit, openEdit } from '../blocks/dialogs.ts';
import { pick } from '../blocks/fields.ts';
import { press } from '../blocks/press.ts';
import type { Page } from '../page.ts';
import { analysisOf, createHistory } from './analysis.ts';
import { STATES } from './words.ts';

export function openTicket(page: Page, ticket: FeedbackTicket): Edit {
  const { id, created_at, category, version, body, email, hasImage, status, note } = ticket;
  const mayChange = page.may('admin-ticket-update');
  const history = page.may('admin-ticket-detail')
    ? createHistory(() => page.ask('admin-ticket-detail', { id }))
    : undefined;
  let image = '';

  async function show(): Promise<void> {
    ({ image } = await page.ask('admin-ticket-image', { id }));
    dialog.redraw();
  }
  const screenshot = (): TemplateResult | typeof nothing => {
    if (!hasImage || !page.may('admin-ticket-image')) return nothing;
    return image
      ? html`<img class="shot" src=${image} alt="Vom Nutzer beigefügter Screenshot">`
      : html`<button type="button" class="btn line small" @click=${press(page, show)}>Screenshot anzeigen</button>`;
  };

  const dialog = openEdit(page, {
    heading: 'Rückmeldung bearbeiten',
    className: 'beside ticket',
    intro: () => html`<p class="note">${date(created_at)} · ${categoryName(category)} · ${version}</p>`,
    fields: () => html`<p class="report told">${body}</p>
      <div class="from">${email ? html`<p>Kontakt: ${email}</p>` : nothing}${screenshot()}</div>
      ${history ? analysisOf(ticket, history.now) : nothing}
      <div class="decide">${pick({ name: 'status', label: 'Status', options: STATES, value: status, disabled: !mayChange })}
        <label class="field"><span>Interne Notiz</span><textarea class="input" name="note" rows="2" maxlength=${TICKET_NOTE_LENGTH}
          ?readonly=${!mayChange} .defaultValue=${note}></textarea></label></div>`,
    ...(mayChange && { send: 'Speichern' }),
    leave: 'Schließen',
    async submit(data) {
      const state = String(data.get('status')) as TicketState;
      await page.ask('admin-ticket-update', { kind: 'feedback', id, status: state, note: String(data.get('note')) });
      void page.refresh();
    },
  });
  void history?.load().then(dialog.redraw);
  return dialog;
}
