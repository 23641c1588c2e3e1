// "Sperre & Einspruch": why somebody was shut out, what they say to it, and what they were answered. It works without a
// sign-in: the password is asked for each time.
import { html, nothing, type TemplateResult } from 'lit-html';
import { APPEAL, type Appeal, type AppealRequest, type AppealState } from '../../shared/account/appeal-actions.ts';
import { timeText } from '../../shared/formats.ts';
import { wordFor } from '../../shared/word-for.ts';
import { type OpenDialog, openDialog } from '../kit/dialog.ts';
import { holdForm } from '../kit/hold-form.ts';
import { icon } from '../kit/icon.ts';
import { hideAndClear, passwordField } from '../kit/password-field.ts';
import { complaint, sendingIn } from '../kit/sending.ts';
import { statusLine } from '../kit/status.ts';
import { newId } from '../new-id.ts';
import { locale, t } from '../texts.ts';
import { textField } from './text-field.ts';

/** A refusal fails, with a German text for the user. */
export type AskAppeal = (request: AppealRequest) => Promise<AppealState>;

const timeOf = (seconds: number) => timeText(seconds * 1000, 'mediumClock', locale());

function labelOf(status: string): string {
  const labels: Readonly<Record<string, string>> = {
    open: t('Offen'),
    working: t('In Bearbeitung'),
    resolved: t('Erledigt'),
    rejected: t('Abgelehnt'),
  };
  return wordFor(labels, status);
}

function verdict({ restricted, reason: given, expires }: AppealState): string {
  if (!restricted) return t('Für diese Kennung liegt keine aktive Zugangssperre vor.');
  // Operators can leave the reason out.
  const reason = given || t('kein Grund genannt');
  return expires
    ? t('Zugang gesperrt: {reason} · bis {expiry}', { reason, expiry: timeOf(expires) })
    : t('Zugang gesperrt: {reason} · bis zur Aufhebung', { reason });
}

const entry = ({ created, status, body, response }: Appeal): TemplateResult =>
  html`<li><h3>${timeOf(created)} · ${labelOf(status)}</h3><p>${body}</p>
    ${response ? html`<p class="answer">${t('Antwort: {response}', { response })}</p>` : nothing}</li>`;

export function openAppeal(ask: AskAppeal): OpenDialog {
  let kind: AppealRequest['kind'] = 'account';
  let items: readonly Appeal[] = [];
  /** The id of the next appeal, until that has arrived. */
  let requestId = newId();
  const sending = sendingIn(() => dialog, {
    meanwhile: t('Bitte warten …'),
  });
  const choose = ({ target }: Event) => {
    kind = (target as HTMLSelectElement).value === 'guest' ? 'guest' : 'account';
    hideAndClear(dialog.element);
    // What was said and answered is about the other access.
    items = [];
    sending.say('');
  };
  const run = (operation: AppealRequest['operation']) =>
    sending.run(async () => {
      const field = <Kind extends HTMLInputElement | HTMLTextAreaElement>(id: string) =>
        dialog.element.querySelector(`#appeal-${id}`) as Kind;
      const [email, password, body] = [field('account'), field('password'), field('body')];
      const missing = [email, password].find((each) => !each.checkValidity());
      if (missing) return { ok: false, error: complaint(missing), field: missing.name };
      const release = holdForm(body.form as HTMLFormElement);
      try {
        const said = { email: email.value, password: password.value, body: body.value };
        const state = await ask({ operation, kind, ...said, requestId });
        ({ items } = state);
        // The appeal has arrived, maybe with an earlier attempt whose answer was lost: what is written next is another
        // one.
        if (operation === 'submit' || items.some((item) => item.body === said.body.trim())) {
          body.value = '';
          requestId = newId();
        }
        sending.say(verdict(state), state.restricted ? 'bad' : undefined);
        dialog.element.querySelector('.appeals')?.scrollIntoView({ block: 'nearest' });
        return { ok: true };
      } finally {
        release();
        hideAndClear(dialog.element);
      }
    });

  const dialog = openDialog({
    className: 'appeal',
    heading: t('Sperre & Einspruch'),
    submit(event) {
      event.preventDefault();
      void run('status');
    },
    body: () => html`<p class="note">${t('Auch mit gesperrtem Zugang kannst du hier Einspruch einlegen und Antworten lesen. Für ein Konto bestätigst du jeden Abruf mit deinem Passwort. Gäste verwenden ihre lokale Gastkennung.')}</p>
      <label class="field"><span>${t('Betroffener Zugang')}</span><span class="pick wide"><select id="appeal-kind" @change=${choose}>
        <option value="account">${t('Mein Konto')}</option><option value="guest">${t('Gastzugang dieser App')}</option>
      </select>${icon('open', 's')}</span></label>
      ${textField({
        id: 'appeal-account',
        name: 'email',
        label: t('Konto'),
        placeholder: t('E-Mail oder Benutzername'),
        autocomplete: 'username',
        hidden: kind === 'guest',
        required: true,
      })}
      ${passwordField({
        id: 'appeal-password',
        name: 'password',
        label: t('Passwort'),
        placeholder: t('Kontopasswort'),
        autocomplete: 'current-password',
        hidden: kind === 'guest',
      })}
      <label class="field"><span>${t('Dein Einspruch')}</span><textarea id="appeal-body" name="body" class="input" rows="5"
        maxlength=${APPEAL.longest} placeholder=${t('Beschreibe deinen Einspruch (10–2000 Zeichen).')}></textarea></label>
      ${items.length ? html`<ul class="appeals">${items.map(entry)}</ul>` : nothing}`,
    foot: ({ close }) => html`<button type="button" class="btn main" aria-disabled=${sending.busy || nothing}
        @click=${() => run('submit')}>${t('Einspruch einreichen')}</button>
      <button class="btn line" aria-disabled=${sending.busy || nothing}>${t('Status & Antworten')}</button>
      <button type="button" class="btn quiet out" @click=${close}>${t('Schließen')}</button>${statusLine(sending.status)}`,
  });
  return dialog;
}

/** The button that leads to the appeal, from wherever people look for their account. */
export const appealButton = (open: () => unknown): TemplateResult =>
  html`<button type="button" id="account-appeal" class="btn small quiet" @click=${open}>${t('Sperre & Einspruch')}</button>`;
