// A field for a password, with a button that shows what stands in it.
//   passwordField({ name: 'password', label: t('Passwort'), autocomplete: 'current-password' })
//   hideAndClear(form)   empties all of them, also the ones that are shown, and hides them again
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { t } from '../texts.ts';
import { icon } from './icon.ts';

export interface PasswordField {
  readonly name: string;
  readonly label: unknown;
  readonly autocomplete: 'current-password' | 'new-password' | 'off';
  readonly id?: string;
  readonly className?: string;
  /** The field isn't asked for now: it is hidden, and not sent. */
  readonly hidden?: boolean;
  readonly required?: boolean;
  readonly placeholder?: string;
  /** How many characters a new password may have, and what is said about one that doesn't fit. */
  readonly atLeast?: number;
  readonly atMost?: number;
  readonly rule?: string;
  /** What a new password has to be like; it stands below the field. */
  readonly help?: { readonly id: string; readonly text: string } | undefined;
}

function reveal(button: HTMLButtonElement, shown: boolean): void {
  const input = button.previousElementSibling as HTMLInputElement;
  input.type = shown ? 'text' : 'password';
  const name = shown ? t('Passwort verbergen') : t('Passwort anzeigen');
  button.dataset.on = String(shown);
  button.ariaLabel = name;
  button.title = name;
}

const press = ({ currentTarget }: Event) => {
  const button = currentTarget as HTMLButtonElement;
  reveal(button, button.dataset.on !== 'true');
};

const toggle = (id: string): TemplateResult =>
  html`<button type="button" class="password-toggle" aria-controls=${id} data-on="false"
    title=${t('Passwort anzeigen')} aria-label=${t('Passwort anzeigen')} @click=${press}>${icon('eye')}${icon('eyeoff')}</button>`;

export function passwordField(field: PasswordField): TemplateResult {
  const { name, label, autocomplete, id = name, className = '', hidden = false, required = true, help } = field;
  return html`<div class="field ${className}" ?hidden=${hidden}><label for=${id}>${label}</label>
    <span class="password-control"><input id=${id} name=${name} class="input" type="password" data-password-field="true"
      autocomplete=${autocomplete} spellcheck="false" placeholder=${field.placeholder ?? nothing}
      minlength=${field.atLeast ?? nothing} maxlength=${field.atMost ?? nothing} data-rule=${field.rule ?? nothing}
      aria-describedby=${help?.id ?? nothing} ?required=${required} ?disabled=${hidden}>${toggle(id)}</span>${
        help ? html`<p id=${help.id} class="note">${help.text}</p>` : nothing
      }</div>`;
}

/** Gives the plain password fields of other scripts their button. */
export function install(scope: ParentNode = document): void {
  for (const input of scope.querySelectorAll<HTMLInputElement>('input[type=password]:not([data-password-field])')) {
    input.dataset.passwordField = 'true';
    const control = document.createElement('span');
    control.className = 'password-control';
    input.replaceWith(control);
    control.append(input);
    render(toggle(input.id), control);
  }
}

export function hideAndClear(scope: ParentNode = document): void {
  for (const input of scope.querySelectorAll<HTMLInputElement>('[data-password-field]')) {
    input.value = '';
    const button = input.nextElementSibling;
    if (button instanceof HTMLButtonElement) reveal(button, false);
  }
}
