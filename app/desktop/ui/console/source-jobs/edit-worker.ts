// Dialogues for the worker that prepares changes: what it may spend, and its own key.
import { html, nothing } from 'lit-html';
import { passwordField } from '../../../../page/kit/password-field.ts';
import { KEY_LENGTH, PROJECT_LABEL_LENGTH } from '../../../../shared/console/ai-actions.ts';
import { type DevelopmentWorker, EURO, MOST_EURO } from '../../../../shared/console/source-jobs-actions.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { WrongInput } from '../blocks/attempt.ts';
import { fields } from '../blocks/fields.ts';
import { host } from '../host.ts';
import type { Page } from '../page.ts';
import { openPlain, save, sendAndClose } from './saving.ts';

const WHOLE = 'Bitte ein ganzzahliges Euro-Limit eingeben.';

export function configure(page: Page, worker: DevelopmentWorker): void {
  if (host.preview) throw UserError.of('Den Serverarbeiter bitte im geschützten Control Room einstellen.');
  const send = (enabled: boolean) => async (data: FormData) => {
    const typed = String(data.get('monthlyLimitEuro'));
    const monthlyLimitEuro = Number(typed);
    const isRight = Number.isInteger(monthlyLimitEuro) && monthlyLimitEuro >= 1 && monthlyLimitEuro <= MOST_EURO;
    if (!typed || !isRight) throw new WrongInput(WHOLE, 'monthlyLimitEuro');
    await save(
      page,
      'admin-development-configure',
      {
        revision: worker.configurationRevision,
        enabled,
        monthlyLimitEuro,
        password: String(data.get('password')),
      },
      'Einstellung nicht bestätigt. Bitte neu laden; es wird nichts automatisch überschrieben.',
    );
  };
  openPlain(page, {
    heading: 'Entwicklungsarbeiter einstellen',
    fields:
      () => html`<label class="field"><span>Monatliches internes Kostenlimit in Euro</span><input class="input" name="monthlyLimitEuro"
        type="number" min="1" max=${MOST_EURO} step="1" data-rule=${WHOLE} .defaultValue=${String(worker.budget.limitMicros / EURO)}></label>
      ${passwordField({
        name: 'password',
        label: 'Inhaberpasswort · zum Aktivieren oder Erhöhen',
        autocomplete: 'current-password',
        required: false,
      })}
      <p class="note">Das Limit umfasst bestätigte Kostenschätzungen und offene Reservierungen. Unklare Aufrufe bleiben reserviert. Dies ist kein gemessener Rechnungsbetrag oder OpenAI-Guthaben.</p>`,
    send: 'Speichern & aktivieren',
    submit: send(true),
    more: (edit) =>
      html`<button type="button" class="btn line" @click=${sendAndClose(edit, send(false))}>Speichern &amp; pausieren</button>`,
  });
}

export function credential(page: Page, { credential: currentCredential, configured }: DevelopmentWorker): void {
  const send = (mode: 'replace' | 'delete') => async (data: FormData) => {
    const apiKey = mode === 'replace' ? String(data.get('apiKey')).trim() : '';
    if (mode === 'replace' && !apiKey) throw new WrongInput('Bitte den eigenen Projektschlüssel eingeben.', 'apiKey');
    await save(
      page,
      'admin-development-credential',
      {
        mode,
        revision: currentCredential?.revision ?? 0,
        apiKey,
        projectLabel: String(data.get('projectLabel')).trim(),
      },
      'Zugang nicht bestätigt. Bitte aktuellen Stand neu laden.',
    );
  };
  openPlain(page, {
    heading: 'Eigener API-Zugang für Serverentwicklung',
    fields:
      () => html`${fields({ projectLabel: { label: 'OpenAI-Projektname', type: 'text', max: PROJECT_LABEL_LENGTH, wide: true } }, currentCredential ?? {})}
      ${passwordField({
        name: 'apiKey',
        label: 'Neuer Projektschlüssel · ausschließlich hier eingeben',
        autocomplete: 'new-password',
        atMost: KEY_LENGTH,
        required: false,
      })}
      <p class="note">Ein eigener Zugang ist erforderlich. Schlüssel für Hilfe, Sprache oder Feedback werden nicht übernommen. Speichern sendet keine kostenpflichtige Anfrage.</p>`,
    send: 'Sicher speichern',
    submit: send('replace'),
    more: (edit) =>
      configured
        ? html`<button type="button" class="btn bad" @click=${sendAndClose(edit, send('delete'))}>Entwicklungszugang entfernen</button>`
        : nothing,
  });
}
