// Forms for codes, and the list of new ones.

import { html, nothing, type TemplateResult } from 'lit-html';
import { codeField } from '../../../../page/kit/code-field.ts';
import { wishForCursor } from '../../../../page/kit/cursor.ts';
import { failureText } from '../../../../page/kit/failure.ts';
import { icon } from '../../../../page/kit/icon.ts';
import { saveFile } from '../../../../page/kit/save-file.ts';
import { fold } from '../blocks/panel.ts';
import { messageLine, tell } from './parts.ts';

const CODE = 'Sechsstelliger Code aus deiner Authenticator-App';
const DIGITS = 6;

interface CodeFormParts {
  readonly form: HTMLFormElement;
  readonly unexpected: string;
  submit(value: string): Promise<unknown>;
}

/** Sends a code, and tells whether it was taken. A refused one is removed: the next one is typed in its place. */
async function send({ form, unexpected, submit }: CodeFormParts): Promise<boolean> {
  const [field, button] = [form.querySelector('input'), form.querySelector('button')];
  if (!field?.value || !button || button.disabled) return true;
  button.disabled = true;
  const wish = wishForCursor();
  tell(form, '');
  try {
    await submit(field.value);
    return true;
  } catch (error) {
    tell(form, failureText(error, unexpected));
    field.value = '';
    wish.give(field);
    return false;
  } finally {
    button.disabled = false;
  }
}

export interface CodeForm {
  readonly send?: string;
  /** Whether the form sends itself with the sixth digit: never where a device is asked next. */
  readonly automatic?: boolean;
  /** Whether the code has six seats, for a page on which it is all that one came for. */
  readonly seats?: boolean;
  readonly danger?: boolean;
  /** Whether the button rests at first, since something else is to be done before. */
  readonly rests?: boolean;
  submit(code: string): Promise<unknown>;
}

export function codeForm(content: CodeForm): TemplateResult {
  const { send: words = 'Authenticator-Code bestätigen', automatic = true, seats = false, rests = false } = content;
  /** The digits that were last sent without a press on the button. */
  let sentDigits = '';
  const type = ({ currentTarget, target }: Event) => {
    const field = target as HTMLInputElement;
    const digits = field.value.replace(/\D/g, '').slice(0, DIGITS);
    if (digits !== field.value) field.value = digits;
    if (digits.length < DIGITS) sentDigits = '';
    else if (automatic && digits !== sentDigits) {
      sentDigits = digits;
      (currentTarget as HTMLFormElement).requestSubmit();
    }
  };
  const submit = async (event: SubmitEvent) => {
    event.preventDefault();
    const form = event.currentTarget as HTMLFormElement;
    if (form.querySelector('input')?.value.length !== DIGITS) return;
    const isDone = await send({
      form,
      unexpected: 'Der Code konnte nicht geprüft werden.',
      submit: content.submit,
    });
    if (!isDone) sentDigits = '';
  };
  const look = seats ? 'main big' : content.danger ? 'bad' : 'line';
  const field = seats
    ? codeField({ name: 'code', label: CODE })
    : html`<label class="field"><span>${CODE}</span><input class="input" name="code" inputmode="numeric" spellcheck="false"
        autocomplete="one-time-code" pattern="[0-9]{6}" placeholder="000000"></label>`;
  return html`<form class=${seats ? 'seated' : 'confirm'} novalidate @input=${type} @submit=${submit}>${field}
    <button class="btn ${look}" ?disabled=${rests}>${words}</button></form>`;
}

export function recoveryForm(title: string, submit: (code: string) => Promise<unknown>): TemplateResult {
  const sending = (event: SubmitEvent) => {
    event.preventDefault();
    const form = event.currentTarget as HTMLFormElement;
    void send({ form, unexpected: 'Der Wiederherstellungscode konnte nicht geprüft werden.', submit });
  };
  return fold(
    'recovery',
    title,
    html`${messageLine()}<form class="confirm" novalidate @submit=${sending}>
        <label class="field"><span>Einmaligen Wiederherstellungscode eingeben</span><input class="input plain" name="recovery-code"
          maxlength="40" autocomplete="one-time-code" spellcheck="false"></label>
        <button class="btn line">Mit Wiederherstellungscode bestätigen</button></form>
      <p class="note">Wenn auch die Wiederherstellungscodes fehlen, muss der Zugriff über den geschützten Serverzugang wiederhergestellt werden. Die Anmeldung selbst bleibt erhalten.</p>`,
  );
}

/** The recovery codes as a text file, each line with a line feed at its end. */
const codesFile = (codes: readonly string[]): string =>
  [
    'Tivora · Wiederherstellungscodes',
    '',
    ...codes,
    '',
    'Jeder Code ist nur einmal gültig. Sicher und getrennt vom Gerät aufbewahren.',
    '',
  ].join('\n');

export function codeList(codes: readonly string[]): TemplateResult {
  const save = () => saveFile('Tivora-Wiederherstellungscodes.txt', 'text/plain;charset=utf-8', [codesFile(codes)]);
  return html`<section class="kept" data-unsaved="true"><h3>Deine Wiederherstellungscodes</h3>
    <p>Jeder Code entsperrt den Control Room einmal. Bewahre sie sicher außerhalb dieses Geräts auf. Sie werden nur jetzt angezeigt.</p>
    ${codes.length > 0 ? html`<pre>${codes.join('\n')}</pre>` : nothing}
    <button type="button" class="btn soft" @click=${save}>${icon('download', 's')}Codes als Datei speichern</button></section>`;
}
