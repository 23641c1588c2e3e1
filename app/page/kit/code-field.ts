// Six seats for the six digits of a mailed code, in one field: it can be pasted, and the browser may fill it in.
//   codeField({ name: 'code', label: t('Code aus deiner E-Mail') })
import { html, type TemplateResult } from 'lit-html';

export interface CodeField {
  readonly name: string;
  readonly label: string;
  readonly id?: string;
  readonly disabled?: boolean;
}

/** Codes come with blanks and dashes from some mails and apps. */
export const digitsOnly = ({ target }: Event) => {
  const field = target as HTMLInputElement;
  const digits = field.value.replace(/\D/g, '').slice(0, 6);
  if (digits !== field.value) field.value = digits;
};

export const codeField = ({ name, label, id = name, disabled = false }: CodeField): TemplateResult =>
  html`<label class="field seats"><span>${label}</span><span class="input"><input id=${id} name=${name} required
    inputmode="numeric" autocomplete="one-time-code" pattern="[0-9]{6}" spellcheck="false" ?disabled=${disabled}
    @input=${digitsOnly}></span></label>`;
