// What people tell the makers. They see all that goes along, and agree to it, before anything leaves.
import { html, nothing } from 'lit-html';
import { type OpenDialog, openDialog } from '../../../page/kit/dialog.ts';
import { type OpenForm, openForm } from '../../../page/kit/form.ts';
import { icon } from '../../../page/kit/icon.ts';
import type { Answer } from '../../../page/kit/sending.ts';
import { toast } from '../../../page/kit/toast.ts';
import { newId } from '../../../page/new-id.ts';
import { t, tAny } from '../../../page/texts.ts';
import type { AppState } from '../../../shared/app-state.ts';
import {
  CATEGORY_NAMES,
  categories,
  FEEDBACK_EMAIL_LENGTH,
  FEEDBACK_LENGTH,
  type FeedbackCategory,
} from '../../../shared/support/feedback.ts';
import { done } from '../ground/asking.ts';
import { request } from '../ground/bridge.ts';
import { closeForNextAuthor } from '../ground/close-with-account.ts';
import { committed } from '../ground/drafts.ts';
import { keepWords } from '../ground/kept-words.ts';
import { sendOnce } from '../ground/send-once.ts';
import { deviceFacts } from './device-facts.ts';

const dropScreenshot = () => request('feedback-screenshot', { clear: true }).catch(() => undefined);

let opening: Promise<void> | undefined;
let current: OpenDialog | undefined;

/** A dialogue that is open already stays, and with it what was typed there. */
export function openFeedback(state?: AppState): Promise<void> {
  if (current && !current.signal.aborted) return Promise.resolve();
  opening ??= open(state).finally(() => {
    opening = undefined;
  });
  return opening;
}

async function open(state: AppState | undefined): Promise<void> {
  // An earlier dialogue may have gone with its page, and left its picture behind.
  const [diagnostics] = await Promise.all([deviceFacts(state), dropScreenshot()]);
  const ownId = newId();
  let preview: string | undefined;
  let choosing = false;
  /** Whether a service outside Tivora reads the text; undefined until the server has told. */
  let readOutside: boolean | undefined;

  async function choose(form: OpenForm): Promise<void> {
    choosing = true;
    form.redraw();
    const reply = await request('feedback-screenshot').catch(
      ({ message }: Error) => ({ ok: false, error: message }) as const,
    );
    choosing = false;
    if (form.signal.aborted) return void dropScreenshot();
    if (reply.ok && reply.preview) ({ preview } = reply);
    form.say(
      reply.ok ? '' : tAny(reply.error || t('Bitte erneut versuchen.')),
      ...(reply.ok ? [] : (['bad'] as const)),
    );
  }
  async function remove(form: OpenForm): Promise<void> {
    await dropScreenshot();
    preview = undefined;
    form.redraw();
  }

  const words = () => html`<div>
    <label class="field"><span>${t('Bereich')}</span><span class="pick wide"><select name="category" required autofocus>${categories.map(
      (category) => html`<option value=${category}>${t(CATEGORY_NAMES[category])}</option>`,
    )}</select>${icon('open', 's')}</span></label>
    <label class="field"><span>${t('Deine Nachricht')}</span><textarea class="input" name="text" rows="5" required maxlength=${FEEDBACK_LENGTH}
      placeholder=${t('Was ist passiert? Was hast du erwartet? Oder: Was wünschst du dir?')}></textarea></label>
    <label class="field"><span>${t('E-Mail für Rückfragen (freiwillig)')}</span><input class="input" type="email" name="email" autocomplete="email"
      maxlength=${FEEDBACK_EMAIL_LENGTH} value=${state?.account?.email ?? ''}></label>
    <label class="check"><input type="checkbox" name="receipt" checked><span>${t('Eingangsbestätigung an diese E-Mail-Adresse senden')}</span></label>
  </div>`;

  const attached = (form: OpenForm) => {
    const resting = choosing || form.element.ariaBusy === 'true';
    return html`<div>
      <div class="acts"><button type="button" class="btn line" ?disabled=${resting} @click=${() => choose(form)}>${t('Screenshot auswählen')}</button>${
        preview
          ? html`<button type="button" class="btn quiet" ?disabled=${resting} @click=${() => remove(form)}>${t('Screenshot entfernen')}</button>`
          : nothing
      }</div>
      ${preview ? html`<img class="shot" src=${preview} alt=${t('Ausgewählter Screenshot')}>` : nothing}
      <p class="note">${t('Optionaler Screenshot: Bitte prüfe ihn auf private Nachrichten, Passwörter und andere vertrauliche Inhalte. Übertragen werden dein Text, der gewählte Screenshot, deine freiwillige Kontaktadresse und die unten aufgeführten technischen Angaben. Keine privaten Nachrichten, Tab-Adressen oder Zugangsdaten werden automatisch beigefügt.')}</p>
      <details class="fold-line"><summary>${icon('shut', 's')}${t('Technische Angaben ansehen')}</summary><pre tabindex="0">${JSON.stringify(diagnostics, null, 2)}</pre></details>
      <label class="check"><input type="checkbox" name="consent" required><span>${t('Ich stimme der Übermittlung dieser technischen Angaben zur Fehleranalyse zu.')}</span></label>
    </div>`;
  };

  const form = openForm({
    heading: t('Was können wir besser machen?'),
    intro: () =>
      html`<p class="note">${t('Dein Feedback geht direkt an das Tivora-Team. Es wird nicht öffentlich angezeigt.')}${
        readOutside ? html` ${readersNote()}` : nothing
      }</p>`,
    className: 'feedback-dialog',
    send: t('Feedback senden'),
    meanwhile: t('Wird gesendet …'),
    // While another picture is being chosen, the one before would go along, which may show too much.
    ready: () => !choosing,
    fields: (own) => html`${words()}${attached(own)}`,
    more: ({ close }) => html`<button type="button" class="btn quiet out" @click=${close}>${t('Schließen')}</button>`,
    async submit(data) {
      if (readOutside === undefined) {
        const refusal = await learnReaders();
        if (refusal) return refusal;
      }
      const email = String(data.get('email'));
      const receipt = data.has('receipt');
      const text = String(data.get('text'));
      const report = {
        category: data.get('category') as FeedbackCategory,
        text,
        email,
        receipt,
        diagnostics,
        diagnosticsConsent: data.has('consent'),
      };
      const { ticket } = await sendOnce('feedback', text, ownId, (requestId) =>
        done(request('send-feedback', { ...report, requestId })),
      );
      committed(form.element);
      // The report has arrived, even if its dialogue was closed meanwhile.
      if (form.signal.aborted) toast(savedAs(ticket), { longer: true });
      else form.signal.addEventListener('abort', () => thank(ticket, receipt && email.trim() !== ''));
      return { ok: true };
    },
  });
  /** Gives what keeps the words here: no answer, or a reader of whom their author doesn't know yet. */
  async function learnReaders(): Promise<Answer> {
    const reply = await request('feedback-readers');
    if (!reply.ok) return reply;
    readOutside = reply.readOutside === true;
    form.redraw();
    return readOutside ? { ok: false, error: readersNote(), field: null } : undefined;
  }
  // If this fails, it is asked once more before anything is sent.
  learnReaders().catch(() => {});
  form.element.dataset.editor = '';
  keepWords(form, 'feedback', (field) => field === 'text');
  form.signal.addEventListener('abort', dropScreenshot);
  closeForNextAuthor(form);
  current = form;
}

const readersNote = () => t('Auch ein KI-Dienst außerhalb von Tivora liest deinen Text.');

const savedAs = (ticket: string) => t('Deine Meldung wurde gespeichert. Vorgangsnummer: {ticket}', { ticket });

function thank(ticket: string, mailed: boolean): void {
  current = openDialog({
    heading: t('Danke für dein Feedback!'),
    body: () => html`<p>${savedAs(ticket)}</p>
      <p>${
        mailed
          ? t(
              'Die Bestätigung wird auf dem Server vorbereitet. Weitere Rückmeldungen innerhalb einer Stunde werden ohne zusätzliche E-Mail gespeichert.',
            )
          : t('Dein Hinweis wird auf dem Server für die Prüfung aufbereitet.')
      }</p>`,
    foot: ({ close }) =>
      html`<button type="button" class="btn main" autofocus @click=${close}>${t('Schließen')}</button>`,
  });
}
