// Fields from a description, as the server sends it for settings, or as an area writes it.
//   const FIELDS = { title: { label: 'Titel', type: 'text', max: 70 }, found: { label: 'Darf gefunden werden', type: 'boolean' } };
//   html`${fields(FIELDS, settings)}`              in an `inlineForm` or an `openEdit`
//   submit: (data) => page.ask('…', { values: valuesIn(FIELDS, data) })
// Fields of an unknown type take a whole number; with `display: 'time'` it is a minute of the day.
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { icon } from '../../../../page/kit/icon.ts';
import { passwordField } from '../../../../page/kit/password-field.ts';
import { chosen, optionsOf } from './follow.ts';

export interface FieldSpec {
  readonly label: string;
  /** 'boolean', 'text', 'email', 'url', 'lines', 'list' (with `options`) or 'secret'; all else is a number. */
  readonly type: string;
  readonly display?: string;
  readonly unit?: string;
  /** The smallest number, or a text's least length. */
  readonly min?: number;
  readonly max?: number;
  readonly readOnly?: boolean;
  readonly options?: Readonly<Record<string, string>>;
  readonly placeholder?: string;
  readonly note?: unknown;
  /** Whether the field is as wide as the form. */
  readonly wide?: boolean;
  /** Whether an empty text is refused. Numbers are always needed. */
  readonly required?: boolean;
}

export type FieldSpecs = Readonly<Record<string, FieldSpec>>;
export type FieldValue = string | number | boolean;

const HOUR = 60;
const pad = (value: number) => String(value).padStart(2, '0');
/** Writes minutes since midnight as "07:05"; `minuteOf` reads them back. */
const timeOfDay = (minute: number): string => `${pad(Math.floor(minute / HOUR))}:${pad(minute % HOUR)}`;
const minuteOf = (time: string) => {
  const [hours = 0, minutes = 0] = time.split(':').map(Number);
  return hours * HOUR + minutes;
};

const isText = ({ type }: FieldSpec) => ['text', 'email', 'url', 'lines', 'list', 'secret'].includes(type);

/** What is said when a number is refused. */
function rule({ label, min, max, unit = '' }: FieldSpec): string {
  const words = [min !== undefined && `mindestens ${min}`, max !== undefined && `höchstens ${max}`].filter(Boolean);
  return `${label}: ${['eine ganze Zahl ohne Punkt', ...words].join(', ')} ${unit}`.trim();
}

export interface Pick {
  readonly name: string;
  readonly label: unknown;
  readonly options: Readonly<Record<string, string>>;
  readonly value: string;
  readonly disabled?: boolean;
  readonly id?: string;
}

export const pick = ({ name, label, options, value, disabled = false, id }: Pick): TemplateResult =>
  html`<label class="field"><span>${label}</span><span class="pick wide"><select id=${id ?? nothing} name=${name} ?disabled=${disabled}
    >${optionsOf(options)}${chosen(value)}</select>${icon('open', 's')}</span></label>`;

export interface Tick {
  readonly name: string;
  readonly label: unknown;
  readonly value?: boolean;
  readonly note?: unknown;
  readonly disabled?: boolean;
  readonly className?: string;
}

export const tick = ({ name, label, value = false, note, disabled = false, className = '' }: Tick): TemplateResult =>
  html`<label class="check ${className}"><input type="checkbox" name=${name} .defaultChecked=${live(value)} ?disabled=${disabled}
    ><span>${label}</span>${note ? html`<span class="note">${note}</span>` : nothing}</label>`;

function input(name: string, spec: FieldSpec, value: FieldValue | undefined): TemplateResult {
  const { type, display, min, max, readOnly = false, placeholder, required = false } = spec;
  if (type === 'lines') {
    return html`<textarea class="input" name=${name} rows="3" minlength=${min ?? nothing} maxlength=${max ?? nothing}
      placeholder=${placeholder ?? nothing} ?readonly=${readOnly} ?required=${required} .defaultValue=${live(String(value ?? ''))}></textarea>`;
  }
  if (type === 'email' || type === 'url') {
    // Only an https address is safe to be pressed by those who read it.
    const isUrl = type === 'url';
    return html`<input class="input" type=${type} name=${name} maxlength=${max ?? nothing} pattern=${isUrl ? 'https://.+' : nothing}
      data-rule=${isUrl ? `${spec.label}: eine Adresse, die mit https:// beginnt` : nothing} placeholder=${placeholder ?? nothing}
      ?readonly=${readOnly} ?required=${required} .defaultValue=${live(String(value ?? ''))}>`;
  }
  if (type === 'text') {
    return html`<input class="input" name=${name} minlength=${min ?? nothing} maxlength=${max ?? nothing}
      placeholder=${placeholder ?? nothing} ?readonly=${readOnly} ?required=${required} .defaultValue=${live(String(value ?? ''))}>`;
  }
  if (display === 'time') {
    return html`<input class="input" name=${name} type="time" required ?readonly=${readOnly}
      .defaultValue=${live(timeOfDay(Number(value ?? 0)))}>`;
  }
  return html`<input class="input" name=${name} type="number" step="1" required min=${min ?? nothing} max=${max ?? nothing}
    data-rule=${rule(spec)} ?readonly=${readOnly} .defaultValue=${live(String(value ?? ''))}>`;
}

function field(name: string, spec: FieldSpec, value: FieldValue | undefined): TemplateResult {
  const { label, type, unit, readOnly = false, note, wide, options = {} } = spec;
  const className = wide || type === 'lines' ? 'all' : '';
  if (type === 'boolean') {
    return tick({ name, label, value: value === true, disabled: readOnly, note, className: 'all' });
  }
  if (type === 'list') return pick({ name, label, options, value: String(value ?? ''), disabled: readOnly });
  if (type === 'secret') {
    return passwordField({ name, label, autocomplete: 'off', className, required: spec.required ?? false });
  }
  return html`<label class="field ${className}"><span>${label}${unit ? html` <small class="muted">${unit}</small>` : nothing}</span>${input(name, spec, value)}${
    note ? html`<small class="note">${note}</small>` : nothing
  }</label>`;
}

/** All fields of a form, in as many columns as fit. */
export const fields = (specs: FieldSpecs, values: object): TemplateResult =>
  html`<div class="fields">${Object.entries(specs).map(([name, spec]) =>
    field(name, spec, (values as Readonly<Record<string, FieldValue | undefined>>)[name]),
  )}</div>`;

/**
 * A form's values as the server takes them: what can't be changed is left out, and so is a secret that nobody typed.
 */
export function valuesIn(specs: FieldSpecs, data: FormData): Record<string, FieldValue> {
  const values: Record<string, FieldValue> = {};
  for (const [name, spec] of Object.entries(specs)) {
    const typed = String(data.get(name) ?? '');
    if (spec.readOnly || (spec.type === 'secret' && !typed)) continue;
    if (spec.type === 'boolean') values[name] = data.has(name);
    else if (isText(spec)) values[name] = typed;
    else values[name] = spec.display === 'time' ? minuteOf(typed) : Number(typed);
  }
  return values;
}
