// Members apply to moderate: one text, sent once.
import { html, nothing } from 'lit-html';
import { type OpenDialog, openDialog } from '../../../page/kit/dialog.ts';
import { failureText } from '../../../page/kit/failure.ts';
import { keepTyped } from '../../../page/kit/form.ts';
import { sendingIn } from '../../../page/kit/sending.ts';
import { failed, loading } from '../../../page/kit/states.ts';
import { statusLine } from '../../../page/kit/status.ts';
import { locale, t } from '../../../page/texts.ts';
import { tryAgain } from '../../../page/try-again.ts';
import type { ModeratorApplication } from '../../../shared/account/account-actions.ts';
import { isMotivation } from '../../../shared/account/account-limits.ts';
import { timeText } from '../../../shared/formats.ts';
import { UserError } from '../../../shared/user-error.ts';
import { askManage } from '../ground/asking.ts';
import { closeWithAccount } from '../ground/close-with-account.ts';
import { committed } from '../ground/drafts.ts';
import { keepWords } from '../ground/kept-words.ts';

/** The text is counted without the blanks around it, which may be many. */
const TYPED_LENGTH = 4000;

function received({ submittedAt }: ModeratorApplication): string {
  const at = Date.parse(submittedAt);
  return Number.isNaN(at)
    ? t('Bewerbung eingegangen.')
    : t('Bewerbung am {date} eingegangen.', { date: timeText(at, 'long', locale()) });
}

const form = () => html`<label class="field"><span>${t('Warum möchtest du bei Tivora moderieren?')}</span>
    <textarea class="input" name="motivation" rows="5" dir="auto" maxlength=${TYPED_LENGTH} required></textarea></label>
  <p class="note">${t('Deine Bewerbung ist nur für das Tivora-Team bestimmt. Schreibe 20 bis 2.000 Zeichen.')}</p>`;

export async function openModeratorApplication(): Promise<void> {
  /** Null for a member who hasn't applied yet. */
  let application: ModeratorApplication | null | undefined;
  let problem = '';

  const sending = sendingIn(() => dialog, {
    meanwhile: t('Deine Bewerbung wird gesendet …'),
    repeats: true,
    async send(data) {
      const motivation = String(data.get('motivation')).trim();
      if (!isMotivation(motivation)) return { ok: false, error: t('Bitte schreibe 20 bis 2.000 Zeichen.') };
      const reply = await askManage('moderator-application-submit', { motivation });
      if (reply.application?.status !== 'submitted') {
        return { ok: false, error: t('Die Bewerbung konnte noch nicht bestätigt werden. Bitte erneut versuchen.') };
      }
      committed(dialog.element);
      show(reply.application);
      return { ok: true };
    },
  });
  const dialog: OpenDialog = openDialog({
    heading: t('Als Moderator bewerben'),
    intro: () =>
      html`<p class="note" role="status">${
        application
          ? received(application)
          : t(
              'Wir bauen die Moderation mit der Community auf, sobald sie gebraucht wird. Du kannst dich heute schon bewerben und uns erzählen, warum du mitmachen möchtest.',
            )
      }</p>`,
    submit: sending.submit,
    body() {
      if (problem) return failed(problem, retry.now, t('Erneut laden'));
      if (application === undefined) return loading(t('Dein Bewerbungsstand wird geladen …'));
      return application
        ? html`<p>${t('Danke für dein Interesse. Das Tivora-Team meldet sich bei dir, wenn wir die Moderation aufbauen.')}</p>`
        : form();
    },
    foot: ({ close }) =>
      html`${application === null ? html`<button class="btn main" aria-disabled=${sending.busy}>${t('Bewerbung senden')}</button>` : nothing}
        <button type="button" class="btn quiet out" @click=${close}>${application === null ? t('Abbrechen') : t('Schließen')}</button>${statusLine(sending.status)}`,
  });
  dialog.element.dataset.editor = '';
  closeWithAccount(dialog);
  keepTyped(dialog);

  function show(known: typeof application): void {
    application = known;
    if (known) delete dialog.element.dataset.explicitClose;
    dialog.redraw();
    if (!known) keepWords(dialog, 'moderator-application');
    dialog.element.querySelector<HTMLElement>(known ? '.out' : 'textarea')?.focus();
  }

  const retry = tryAgain(load, dialog.signal);
  async function load(): Promise<void> {
    problem = '';
    dialog.redraw();
    try {
      const { application: known } = await askManage('moderator-application-get', {});
      if (known !== null && known?.status !== 'submitted') {
        throw new UserError('Dein Bewerbungsstand konnte nicht geladen werden.');
      }
      retry.stop();
      show(known);
    } catch (error) {
      problem = failureText(error);
      retry.after(error);
      dialog.redraw();
    }
  }
  await load();
}
