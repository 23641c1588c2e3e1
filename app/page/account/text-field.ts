import { html, nothing, type TemplateResult } from 'lit-html';

export interface TextField {
  readonly id: string;
  readonly name: string;
  readonly label: string;
  readonly type?: 'text' | 'email' | 'date';
  readonly autocomplete?: string;
  readonly className?: string;
  /** The field isn't asked for now: it is hidden, and not sent. */
  readonly hidden?: boolean;
  readonly required?: boolean;
  readonly readonly?: boolean;
  readonly autofocus?: boolean;
  readonly value?: string;
  readonly placeholder?: string;
  readonly maxlength?: number;
  readonly pattern?: string;
  /** What is said about a value that doesn't fit. */
  readonly rule?: string;
  readonly min?: string;
  readonly max?: string;
}

/** The value is only the first one: what is typed stays when the form is drawn anew. */
export const textField = (field: TextField): TemplateResult =>
  html`<label class="field ${field.className ?? ''}" ?hidden=${field.hidden}><span>${field.label}</span>
    <input id=${field.id} name=${field.name} class="input" type=${field.type ?? 'text'} value=${field.value ?? ''}
      autocomplete=${field.autocomplete ?? 'off'} spellcheck="false" maxlength=${field.maxlength ?? nothing}
      pattern=${field.pattern ?? nothing} data-rule=${field.rule ?? nothing} min=${field.min ?? nothing}
      max=${field.max ?? nothing} placeholder=${field.placeholder ?? nothing} ?required=${field.required} readonly=${field.readonly ? '' : nothing} ?disabled=${field.hidden}
      ?autofocus=${field.autofocus}></label>`;
