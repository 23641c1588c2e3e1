// Mails about new versions: only for people who want them.

import { html, nothing } from 'lit-html';
import { wishForCursor } from '../../../page/kit/cursor.ts';
import { type OpenDialog, openDialog } from '../../../page/kit/dialog.ts';
import { failureText } from '../../../page/kit/failure.ts';
import { cancel } from '../../../page/kit/form.ts';
import { sendingIn } from '../../../page/kit/sending.ts';
import { failed, loading } from '../../../page/kit/states.ts';
import { statusLine } from '../../../page/kit/status.ts';
import { t } from '../../../page/texts.ts';
import { tryAgain } from '../../../page/try-again.ts';
import { ownChanges } from '../../../shared/own-changes.ts';
import { askPeople } from '../faces/ask-people.ts';
import { closeWithAccount } from '../ground/close-with-account.ts';

export async function openReleaseMail(): Promise<void> {
  /** Whether the member gets these mails, once that is known. */
  let enabled: boolean | undefined;
  let versions: readonly { readonly enabled: boolean }[] = [];
  let problem = '';

  const sending = sendingIn(() => dialog, {
    repeats: true,
    async send(data) {
      const choice = { enabled: data.has('enabled') };
      const { enabled: chosen } = ownChanges(choice, versions);
      versions = [...versions, choice];
      if (chosen !== undefined) await askPeople('release-mail-set', { enabled: chosen });
      return { ok: true };
    },
    done: () => dialog.close(),
  });
  const dialog: OpenDialog = openDialog({
    heading: t('Neu bei Tivora'),
    intro: () =>
      html`<p class="note">${t('Entdecke neue Funktionen mit jeder Version: kurze Tipps und Einblicke direkt ins Postfach. Optional und jederzeit abbestellbar. Deine Auswahl hat keinen Einfluss auf dein Konto.')}</p>`,
    submit: sending.submit,
    body() {
      if (problem) return failed(problem, retry.now);
      if (enabled === undefined) return loading();
      return html`<label class="check"><input type="checkbox" name="enabled" ?checked=${enabled}><span>${t('Ich möchte die Tivora-Versionsneuigkeiten mit Tipps und Bildern per E-Mail erhalten.')}</span></label>`;
    },
    foot: (opened) =>
      html`${enabled === undefined ? nothing : html`<button class="btn main" aria-disabled=${sending.busy}>${t('Auswahl speichern')}</button>`}
        ${cancel(opened)}${statusLine(sending.status)}`,
  });
  closeWithAccount(dialog);

  const retry = tryAgain(load, dialog.signal);
  async function load(): Promise<void> {
    problem = '';
    const wish = wishForCursor();
    dialog.redraw();
    try {
      ({ enabled } = await askPeople('release-mail-get', {}));
      versions = [{ enabled }];
      retry.stop();
    } catch (error) {
      problem = failureText(error);
      retry.after(error);
    }
    dialog.redraw();
    wish.give(dialog.element.querySelector('input'));
  }
  await load();
}
