// Mails about new versions: only for who wants them.
import { html, nothing } from 'lit-html';
import { type OpenForm, openForm } from '../../../shared/page/kit/form.ts';
import { t, tAny } from '../i18n/runtime.ts';
import { askPeople } from './ask-people.ts';
import { closeWithAccount } from './profile-dialog.ts';

export async function openReleaseMail(): Promise<void> {
  let enabled: boolean | undefined;
  const form: OpenForm = openForm({
    heading: t('Neu bei Tivora'),
    intro: () =>
      html`<p class="note">${t('Entdecke neue Funktionen mit jeder Version: kurze Tipps und Einblicke direkt ins Postfach. Optional und jederzeit abbestellbar. Deine Auswahl hat keinen Einfluss auf dein Konto.')}</p>`,
    send: t('Auswahl speichern'),
    fields: () =>
      enabled === undefined
        ? nothing
        : html`<label class="check"><input type="checkbox" name="enabled" ?checked=${enabled}><span>${t('Ich möchte die Tivora-Versionsneuigkeiten mit Tipps und Bildern per E-Mail erhalten.')}</span></label>`,
    async submit(data) {
      // What stands there isn't known yet.
      if (enabled === undefined) return { ok: false };
      await askPeople('release-mail-set', { enabled: data.has('enabled') });
      return { ok: true };
    },
  });
  closeWithAccount(form);
  try {
    ({ enabled } = await askPeople('release-mail-get', {}));
    form.redraw();
  } catch (error) {
    form.say(tAny((error as Error).message), 'bad');
  }
}
