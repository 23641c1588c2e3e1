// One report: what it says, what is known of it, and what operators make of it.
import { html, nothing, type TemplateResult } from 'lit-html';
import type { OpenDialog } from '../../../../page/kit/dialog.ts';
import { toTheMinute } from '../../../../shared/console/formats.ts';
import {
  type FeedbackTicket,
  TICKET_NOTE_LENGTH,
  TICKET_STATE_NAMES,
  type TicketState,
} from '../../../../shared/console/tickets-actions.ts';
import { categoryName } from '../../../../shared/support/feedback.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { openEdit, openReading } from '../blocks/dialogs.ts';
import { pick } from '../blocks/fields.ts';
import { press } from '../blocks/press.ts';
import type { Page } from '../page.ts';
import { analysisOf, createHistory } from './analysis.ts';

export function openTicket(page: Page, ticket: FeedbackTicket): OpenDialog {
  const { id, created_at, category, version, body, email, hasImage } = ticket;
  /** The ticket's state as the server has it: somebody else may have changed it since this was opened. */
  let { status, note } = ticket;
  let overtaken = false;
  const history = page.may('admin-ticket-detail')
    ? createHistory(() => page.ask('admin-ticket-detail', { id }))
    : undefined;
  let image = '';

  async function show(): Promise<void> {
    ({ image } = await page.ask('admin-ticket-image', { id }));
    dialog.redraw();
  }
  /** Takes somebody else's state. Fields that weren't touched here follow it. */
  async function catchUp(): Promise<void> {
    const { items } = await page.ask('admin-tickets', { offset: 0, search: id });
    const newest = items.find((item) => item.id === id);
    if (!newest) return;
    ({ status, note } = newest);
    overtaken = true;
  }
  const screenshot = (): TemplateResult | typeof nothing => {
    if (!hasImage || !page.may('admin-ticket-image')) return nothing;
    return image
      ? html`<img class="shot" src=${image} alt="Vom Nutzer beigefügter Screenshot">`
      : html`<button type="button" class="btn line small" @click=${press(page, show)}>Screenshot anzeigen</button>`;
  };

  const intro = () => html`<p class="note">${toTheMinute(created_at)} · ${categoryName(category)} · ${version}</p>`;
  const report = () => html`<p class="report told">${body}</p>
      <div class="from">${email ? html`<p>Kontakt: ${email}</p>` : nothing}${screenshot()}</div>
      ${history ? analysisOf(ticket, history.now) : nothing}`;
  const read = (): OpenDialog =>
    openReading(page, {
      heading: 'Rückmeldung lesen',
      className: 'ticket',
      intro,
      load: async () => history?.load(),
      body: () => html`${report()}
        <p><b>${TICKET_STATE_NAMES[status]}</b>${note ? html` · <span class="told">${note}</span>` : nothing}</p>`,
    });
  const edit = (): OpenDialog =>
    openEdit(page, {
      heading: 'Rückmeldung bearbeiten',
      about: id,
      className: 'beside ticket',
      intro,
      fields:
        () => html`${overtaken ? html`<p class="told">Inzwischen „${TICKET_STATE_NAMES[status]}“ · ${note || 'ohne Notiz'}</p>` : nothing}
      ${report()}
      <div class="decide">${pick({ name: 'status', label: 'Status', options: TICKET_STATE_NAMES, value: status })}
        <label class="field"><span>Interne Notiz</span><textarea class="input" name="note" rows="2" maxlength=${TICKET_NOTE_LENGTH}
          .defaultValue=${note}></textarea></label></div>`,
      send: 'Speichern',
      leave: 'Schließen',
      async submit(data) {
        const state = String(data.get('status')) as TicketState;
        const saved = { kind: 'feedback', id, status: state, note: String(data.get('note')) } as const;
        try {
          await page.ask('admin-ticket-update', { ...saved, seen: { status, note } });
        } catch (error) {
          if (error instanceof UserError && error.status === 409) await catchUp();
          throw error;
        }
        await page.refresh();
      },
      conflict: 'Deine Notiz steht noch hier. Speicherst du noch einmal, ersetzt sie die andere.',
    });
  const mayChange = page.may('admin-ticket-update');
  const dialog = mayChange ? edit() : read();
  if (mayChange) void history?.load().then(dialog.redraw);
  return dialog;
}
