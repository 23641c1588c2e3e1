// A reported message of a public chat goes in two steps, each confirmed: it is deleted for everybody, and then its reports
// are closed. Before each step, the server says where the message stands.
import { html, nothing, type TemplateResult } from 'lit-html';
import type { ChatReportReview, ReportedContentItem } from '../../../../shared/console/reports-actions.ts';
import { isLayerId } from '../../../../shared/server-ids.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { failureWords } from '../blocks/attempt.ts';
import { type Edit, openEdit } from '../blocks/dialogs.ts';
import type { Page } from '../page.ts';

interface Step {
  readonly words: string;
  take(): Promise<boolean>;
}

/** Whether the server speaks of the reported message, in the room where it was said. */
function isConfirmed({ item }: ChatReportReview, { target, publicTarget }: ReportedContentItem): boolean {
  const { id, room } = publicTarget ?? {};
  return item?.kind === 'chat' && item.id === (target || id) && (!room || item.room === room) && isLayerId(item.room);
}

/**
 * The next step, which is sent as the server has described it: undefined where it isn't about this report and message.
 */
function stepOf(page: Page, review: ChatReportReview, report: ReportedContentItem): Step | undefined {
  const { item, deleted, resolveAction, deleteAction, chatModeration, deletionState } = review;
  if (deleted === true && resolveAction?.action === 'admin-content-report-chat-resolve') {
    const { action, ...fields } = resolveAction;
    const fits = fields.id === report.id && fields.source === report.source && fields.room === item.room;
    return fits
      ? {
          words: 'Bestätigte Löschung: Meldungen abschließen',
          async take() {
            const done = await page.ask(action, fields);
            return done.deleted === true && done.resolved === true;
          },
        }
      : undefined;
  }
  if (chatModeration?.ready !== true || deleteAction?.action !== 'moderation-delete') return undefined;
  const { action, ...fields } = deleteAction;
  if (fields.kind !== 'chat' || fields.id !== item.id || fields.room !== item.room) return undefined;
  return {
    words: deletionState === 'recovery-pending' ? 'Dauerhafte Löschung abschließen' : 'Chatnachricht für alle löschen',
    take: async () => (await page.ask(action, fields)).deleted === true,
  };
}

function reportedMessage({ item, chatModeration }: ChatReportReview, step: Step | undefined): TemplateResult {
  return html`<div class="quoted"><h3>${item.title || 'Gemeldete Chatnachricht'}</h3><p class="told">${item.body}</p></div>
    <p class="note ids">Nachricht: ${item.id} · Raum: ${item.room}</p>
    <p class="note">${
      item.snapshot
        ? 'Gesicherte öffentliche Vorschau. Der aktuelle Löschstatus wird getrennt in Chat-Historie und Serverspeicher geprüft.'
        : 'Die Löschung verwendet die bestehende dauerhafte Chatmoderation. Erst danach werden die zugehörigen Meldungen abgeschlossen.'
    }</p>${
      step
        ? nothing
        : html`<p class="note">${
            chatModeration?.reason ||
            'Der Löschstatus ist momentan nicht vollständig bestätigt. Die Meldung bleibt erhalten.'
          }</p>`
    }`;
}

export function openChatReview(page: Page, report: ReportedContentItem): Edit | undefined {
  const { moderationReview } = report;
  if (moderationReview?.action !== 'admin-content-report-chat-detail') return undefined;
  const { action, ...named } = moderationReview;
  let review: ChatReportReview | 'checking' | 'failed' = 'checking';
  const reload = () => {
    edit.close();
    void page.refresh();
  };

  async function check(problem = ''): Promise<void> {
    await edit.run(async () => {
      review = 'checking';
      edit.say(`${problem} Chatstatus wird geprüft …`.trim());
      try {
        const found = await page.ask(action, named);
        if (!isConfirmed(found, report)) {
          throw UserError.of('Der Server hat den genauen Raum und die gemeldete Nachricht noch nicht bestätigt.');
        }
        review = found;
        edit.say('');
      } catch (error) {
        if (edit.signal.aborted) return;
        review = 'failed';
        if (!problem) throw error;
        throw UserError.of(`${problem} ${failureWords(error)}`);
      }
      if (problem) throw UserError.of(problem);
    });
  }
  async function take(step: Step): Promise<void> {
    let failure: string | undefined = '';
    await edit.run(async () => {
      try {
        if (!(await step.take())) throw UserError.of('Der Server hat den Abschluss noch nicht bestätigt.');
        failure = undefined;
      } catch (error) {
        failure = failureWords(error);
      }
    });
    if (failure === undefined) reload();
    // No failure means that another press came first.
    else if (failure) {
      await check(`${failure} Der Status wird frisch geprüft; es wird keine Löschanfrage automatisch wiederholt.`);
    }
  }

  const button = (words: string, press: () => unknown, look = 'line') =>
    html`<button type="button" class="btn ${look}" @click=${press}>${words}</button>`;
  const stepNow = () => (typeof review === 'string' ? undefined : stepOf(page, review, report));
  const edit: Edit = openEdit(page, {
    heading: 'Gemeldete öffentliche Chatnachricht prüfen',
    meanwhile: 'Der Schritt wird bestätigt …',
    changes: () => review !== 'checking',
    fields: () => (typeof review === 'string' ? nothing : reportedMessage(review, stepNow())),
    more() {
      const step = stepNow();
      if (review === 'checking') return nothing;
      if (review === 'failed') return button('Meldung neu laden', reload);
      return html`${step ? button(step.words, () => take(step), 'bad') : nothing}${button('Status erneut prüfen', () => check())}`;
    },
    leave: 'Schließen',
  });
  void check();
  return edit;
}
