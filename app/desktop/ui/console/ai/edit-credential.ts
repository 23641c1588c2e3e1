// Changes the key of one function. It is typed, sent, and gone from the page, whether it was saved or not.
import { html, nothing } from 'lit-html';
import { passwordField } from '../../../../page/kit/password-field.ts';
import {
  type AiActions,
  type ApiCredentialSlot,
  KEY_LENGTH,
  PROJECT_LABEL_LENGTH,
} from '../../../../shared/console/ai-actions.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { forgetSecrets, orSay, WrongInput } from '../blocks/attempt.ts';
import { type Edit, openEdit } from '../blocks/dialogs.ts';
import { note } from '../blocks/note.ts';
import { host } from '../host.ts';
import type { Page } from '../page.ts';

type Mode = AiActions['admin-ai-credential-save']['in']['mode'];

export function credentialConfigure(page: Page, slot: ApiCredentialSlot): void {
  if (host.preview) {
    throw UserError.of('Echte API-Zugänge werden ausschließlich im geschützten Control Room verwaltet.');
  }
  const { id, name, configured, revision } = slot;

  async function save(mode: Mode, data: FormData): Promise<void> {
    const apiKey = mode === 'replace' ? String(data.get('apiKey')).trim() : '';
    if (mode === 'replace' && !apiKey) throw new WrongInput('Bitte einen neuen Projektschlüssel eingeben.', 'apiKey');
    const projectLabel = String(data.get('projectLabel')).trim();
    const change = { slot: id, mode, revision, apiKey, projectLabel };
    await orSay('Speichern fehlgeschlagen.', page.ask('admin-ai-credential-save', change));
    await page.refresh();
  }
  const remove = (edit: Edit) => async () => {
    const form = edit.element.querySelector('form');
    if (!form) return;
    const typed = new FormData(form);
    forgetSecrets(edit.element);
    let isGone = false;
    await edit.run(async () => {
      await save('delete', typed);
      isGone = true;
    });
    if (isGone) edit.close();
  };

  const edit = openEdit(page, {
    heading: `${name} · API-Zugang`,
    fields: () => html`${note(
      'Erstelle für diese Funktion ein eigenes OpenAI-Projekt und einen Projektschlüssel. So kannst du die tatsächlichen Kosten im OpenAI-Dashboard getrennt nachvollziehen. Der Schlüssel bleibt auf dem Server und wird nach dem Speichern nicht wieder angezeigt. Speichern führt keinen kostenpflichtigen Verbindungstest aus. Bestehende Kontingente werden nicht zurückgesetzt.',
    )}
      <label class="field"><span>Name des OpenAI-Projekts</span><input class="input" name="projectLabel" autocomplete="off"
        maxlength=${PROJECT_LABEL_LENGTH} .defaultValue=${slot.projectLabel}></label>
      ${passwordField({
        name: 'apiKey',
        label: 'Neuer Projektschlüssel',
        autocomplete: 'new-password',
        placeholder: 'sk-…',
        atMost: KEY_LENGTH,
        required: false,
      })}`,
    send: 'Sicher speichern',
    submit: (data) => save('replace', data),
    conflict: 'Änderungen einer anderen Sitzung bleiben erhalten. Bitte den aktuellen Zugangsstand laden.',
    reload: {
      label: 'Aktuellen Zugangsstand laden',
      async run({ close }) {
        close();
        await page.refresh();
      },
    },
    more: (edit) =>
      configured
        ? html`<button type="button" class="btn bad" @click=${remove(edit)}>Zugang entfernen</button>`
        : nothing,
  });
  edit.element.querySelector<HTMLElement>('[name=apiKey]')?.focus();
}
