// Tells the team about something that doesn't belong here. However often it is sent from one form, it arrives once.
import { html, type TemplateResult } from 'lit-html';
import { type OpenDialog, openDialog } from '../../../page/kit/dialog.ts';
import { keepTyped } from '../../../page/kit/form.ts';
import { icon } from '../../../page/kit/icon.ts';
import { sendingIn } from '../../../page/kit/sending.ts';
import { statusLine } from '../../../page/kit/status.ts';
import { newId } from '../../../page/new-id.ts';
import { t, tAny } from '../../../page/texts.ts';
import type { ShareKind } from '../../../shared/addresses/share-target.ts';
import { REPORT_DETAILS } from '../../../shared/moderation/moderation-actions.ts';
import { REPORT_CATEGORIES, REPORT_REASONS, type ReportCategory } from '../../../shared/moderation/report-reasons.ts';
import { askServer } from '../ground/ask-server.ts';
import { request } from '../ground/bridge.ts';
import { closeForOthers } from '../ground/close-for-others.ts';
import { committed } from '../ground/drafts.ts';
import { keepWords } from '../ground/kept-words.ts';
import { appState } from '../ground/state.ts';
import { type ContentKind, checkTarget } from './content-target.ts';

export const reasons = (): readonly (readonly [ReportCategory, string])[] =>
  REPORT_CATEGORIES.map((category) => [category, tAny(REPORT_REASONS[category])]);

interface Words {
  readonly category: ReportCategory;
  readonly details: string;
  readonly requestId: string;
}
type Send = (words: Words) => Promise<{ readonly duplicate?: true }>;
const refused = () => t('Der Vorgang konnte nicht bestätigt werden. Bitte erneut versuchen.');

export function openReport(kind: ContentKind, id: string): OpenDialog {
  checkTarget(kind, id);
  const heading = kind === 'user' ? t('Profil melden') : t('Öffentlichen Inhalt melden');
  return openFor(`${kind}:${id}`, heading, (words) =>
    askServer('content-report', { kind: kind as ShareKind, target: id, ...words }, refused()),
  );
}

export function openUserReport(user: string): OpenDialog {
  checkTarget('user', user);
  return openFor(`user:${user}`, t('Profil melden'), (words) => {
    const report = { kind: 'user', target: user, user, reason: words.details, ...words };
    return askServer('profile-report', report, refused());
  });
}

function openFor(target: string, heading: string, send: Send): OpenDialog {
  const { account, anonymous } = appState() ?? {};
  const dialog = account && !anonymous ? writeReport(heading, send) : explain(heading);
  keepWords(dialog, `report:${target}`);
  closeForOthers(dialog);
  return dialog;
}

/** Says why there is no form: reports are taken only from members who can be asked back. */
function explain(heading: string): OpenDialog {
  const { account, anonymous } = appState() ?? {};
  const signIn = () => {
    dialog.close();
    void request('open-account').catch(() => {});
  };
  const dialog = openDialog({
    heading,
    body: () =>
      html`<p>${
        anonymous
          ? t('Schalte den anonymen Lesemodus aus, um eine Meldung zu senden.')
          : t('Melde dich an, damit das Moderationsteam deine Meldung zuverlässig bearbeiten kann.')
      }</p>`,
    ...(account
      ? {}
      : {
          foot: () =>
            html`<button type="button" class="btn main" @click=${signIn}>${t('Anmelden / Konto erstellen')}</button>`,
        }),
  });
  return dialog;
}

function writeReport(heading: string, send: Send): OpenDialog {
  const requestId = newId();
  let isSent = false;

  const sending = sendingIn(() => dialog, {
    meanwhile: t('Meldung wird gesendet …'),
    repeats: true,
    async send(data) {
      const details = String(data.get('details'));
      if (details.trim().length < REPORT_DETAILS.least) {
        return { ok: false, error: t('Bitte beschreibe den Grund mit 10 bis 2.000 Zeichen.') };
      }
      const { duplicate } = await send({ category: data.get('category') as ReportCategory, details, requestId });
      committed(dialog.element);
      isSent = true;
      delete dialog.element.dataset.explicitClose;
      sending.say(
        duplicate
          ? t('Deine Meldung zu diesem Ziel liegt bereits vor. Das Team prüft sie.')
          : t('Danke. Deine Meldung wurde gespeichert und wird vom Team geprüft.'),
      );
      return { ok: true };
    },
    done: (wish) => wish.give(dialog.element.querySelector<HTMLElement>('.out')),
  });

  function fields(): TemplateResult {
    return html`<p>${t('Deine Meldung geht an das Tivora-Team. Sie wird nicht öffentlich angezeigt und löst keine automatische Löschung aus.')}</p>
      <label class="field"><span>${t('Grund')}</span><span class="pick wide"><select name="category" required ?disabled=${isSent}>
        <option value="">${t('Bitte einen Grund auswählen')}</option>${reasons().map(([value, label]) => html`<option value=${value}>${label}</option>`)}
      </select>${icon('open', 's')}</span></label>
      <label class="field"><span>${t('Begründung · 10 bis 2.000 Zeichen')}</span><textarea class="input" name="details" rows="5" dir="auto" required
        maxlength=${REPORT_DETAILS.most} ?disabled=${isSent} placeholder=${t('Was ist passiert und was soll geprüft werden?')}></textarea></label>`;
  }
  const dialog: OpenDialog = openDialog({
    heading,
    submit: sending.submit,
    body: fields,
    foot: ({
      close,
    }) => html`<button class="btn main" ?hidden=${isSent} ?disabled=${sending.busy}>${t('Meldung senden')}</button>
      <button type="button" class="btn quiet out" @click=${close}>${isSent ? t('Schließen') : t('Abbrechen')}</button>
      ${statusLine(sending.status)}`,
  });
  dialog.element.dataset.editor = '';
  keepTyped(dialog);
  return dialog;
}
