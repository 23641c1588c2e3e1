// Setting up the feedback AI. Its key is typed in the protected console alone, which asks the server's review interface;
// the app's own window only leads there.
import { html } from 'lit-html';
import { passwordField } from '../../../../page/kit/password-field.ts';
import { MAKER_HOST } from '../../../../shared/build-settings.ts';
import { type AiWorker, KEY_LENGTH, MODEL, MODEL_LENGTH, MOST_CALLS } from '../../../../shared/console/ai-actions.ts';
import type { FeedbackWorkerConfig } from '../../../../shared/console/feedback-jobs.ts';
import { REVIEW_API, REVIEW_HEADER } from '../../../../shared/console/review-actions.ts';
import { fieldsOf } from '../../../../shared/is-record.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { WrongInput } from '../blocks/attempt.ts';
import { type Edit, openEdit } from '../blocks/dialogs.ts';
import { note } from '../blocks/note.ts';
import { host } from '../host.ts';
import type { Page } from '../page.ts';
import { isServed } from '../served-host.ts';
import { NEEDS_SECOND_FACTOR } from '../shell/calls.ts';

const USUAL_LIMIT = 10;
const PASSWORD_LENGTH = 16_384;

async function ask(address: string, refusal: string, options: RequestInit = {}) {
  const response = await fetch(address, { ...options, credentials: 'same-origin', cache: 'no-store' });
  const reply = fieldsOf(await response.json().catch(() => undefined));
  if (reply.ok === true) return reply;
  const { status } = response;
  // A missing second factor doesn't close the door here: the refusal stands in the dialogue, like any other.
  throw UserError.of(String(reply.error || refusal), status === NEEDS_SECOND_FACTOR ? {} : { status });
}

async function save(config: FeedbackWorkerConfig): Promise<void> {
  const signedOut = 'Sitzung bitte neu öffnen.';
  const { csrf } = await ask(`${REVIEW_API}?view=workspace`, signedOut);
  if (typeof csrf !== 'string' || !csrf) throw UserError.of(signedOut);
  await ask(REVIEW_API, 'Einstellung konnte nicht gespeichert werden.', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', [REVIEW_HEADER]: csrf },
    body: JSON.stringify({ action: 'worker-config', ...config }),
  });
}

export async function configure(page: Page, worker: AiWorker): Promise<void> {
  if (host.preview) {
    throw UserError.of('Echte API-Zugänge sind in der isolierten Arbeitsvorschau gesperrt.');
  }
  if (!isServed()) {
    if (host.inApp) await page.call('protected', { page: 'ai' });
    else location.assign(`https://${MAKER_HOST}/control-room/#ai`);
    return;
  }
  const { configured, model, usage, configurationRevision: revision = 0 } = worker;

  async function enable(data: FormData): Promise<void> {
    const password = String(data.get('password'));
    if (!password) throw new WrongInput('Bitte zum Aktivieren dein Inhaberpasswort eingeben.', 'password');
    await save({
      revision,
      enabled: true,
      apiKey: String(data.get('apiKey')),
      model: String(data.get('model')),
      maxDailyCalls: Number(data.get('maxDailyCalls')),
      password,
    });
    await page.refresh();
  }
  const pause = (edit: Edit) => async () => {
    let isPaused = false;
    await edit.run(async () => {
      await save({ revision, enabled: false });
      isPaused = true;
      await page.refresh();
    });
    if (isPaused) edit.close();
  };

  const edit = openEdit(page, {
    heading: 'Feedback-KI konfigurieren',
    fields: () => html`${note(
      'Der Schlüssel bleibt ausschließlich in der privaten Serverkonfiguration. Das Tageslimit zählt Aufrufversuche, keine Euro. Für das Aktivieren der Automatik ist dein Inhaberpasswort erforderlich.',
    )}${passwordField({
      name: 'apiKey',
      label: 'API-Schlüssel · leer lassen zum Beibehalten',
      autocomplete: 'new-password',
      placeholder: configured ? 'Vorhandenen Schlüssel beibehalten' : 'API-Schlüssel',
      atMost: KEY_LENGTH,
      required: false,
    })}
      <label class="field"><span>Modellkennung</span><input class="input" name="model" required maxlength=${MODEL_LENGTH}
        pattern=${MODEL} data-rule="Modellkennung: 2 bis 80 Buchstaben, Ziffern, Punkte und Striche" spellcheck="false" .defaultValue=${model}></label>
      <label class="field"><span>Maximale Aufrufversuche pro UTC-Tag</span><input class="input" name="maxDailyCalls" type="number" required
        step="1" min="1" max=${MOST_CALLS} .defaultValue=${String(usage?.limit ?? USUAL_LIMIT)}></label>
      ${passwordField({
        name: 'password',
        label: 'Inhaberpasswort · nur zum Aktivieren',
        autocomplete: 'current-password',
        atMost: PASSWORD_LENGTH,
        required: false,
      })}`,
    send: 'Speichern & aktivieren',
    submit: enable,
    conflict: 'Kein automatisches Überschreiben. Bitte den aktuellen Konfigurationsstand laden.',
    reload: {
      label: 'Aktuellen Konfigurationsstand laden',
      async run({ close }) {
        close();
        await page.refresh();
      },
    },
    more: (edit) => html`<button type="button" class="btn line" @click=${pause(edit)}>Pausieren</button>`,
  });
  edit.element.querySelector<HTMLElement>(`[name=${configured ? 'password' : 'apiKey'}]`)?.focus();
}
