// Fields that a message to write and a template have in common.
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { BODY_LENGTH, TITLE_LENGTH } from '../../../../shared/console/messages-actions.ts';
import type { Surface } from '../../../../shared/support/help.ts';
import type { Words } from '../../../../shared/support/service-messages.ts';
import type { Language } from '../../../../shared/texts/language.ts';
import { tick } from '../blocks/fields.ts';
import { PLATFORMS } from './words.ts';

interface Line {
  readonly name: string;
  readonly label: string;
  readonly value: string;
  readonly length?: number;
  readonly placeholder?: string;
  readonly required?: boolean;
  readonly className?: string;
}

export const line = ({ name, label, value, length, placeholder, required = false, className = '' }: Line) =>
  html`<label class="field ${className}"><span>${label}</span><input class="input" name=${name} maxlength=${length ?? nothing}
    placeholder=${placeholder ?? nothing} ?required=${required} .defaultValue=${live(value)}></label>`;

interface Wording {
  readonly prefix?: string;
  readonly words: Words | undefined;
  readonly required: boolean;
  readonly rows?: number;
  /** What the text is called, beside its title. */
  readonly text?: string;
}

/** Title and text in one language. */
export function wording(
  language: Language,
  { prefix = '', words, required, rows = 5, text = 'Meldungstext' }: Wording,
): TemplateResult {
  const code = language.toUpperCase();
  return html`${line({
    name: `${prefix}title-${language}`,
    label: `Titel · ${code}`,
    value: words?.title ?? '',
    length: TITLE_LENGTH,
    required,
    className: 'all',
  })}<label class="field all"><span>${text} · ${code}</span><textarea class="input" name="${prefix}body-${language}" rows=${rows}
    maxlength=${BODY_LENGTH} ?required=${required} .defaultValue=${live(words?.body ?? '')}></textarea></label>`;
}

export const wordsIn = (data: FormData, language: Language, prefix = ''): Words => ({
  title: String(data.get(`${prefix}title-${language}`) ?? '').trim(),
  body: String(data.get(`${prefix}body-${language}`) ?? '').trim(),
});

export const platforms = (chosen: readonly Surface[], prefix = ''): TemplateResult =>
  html`<div class="platforms" role="group" aria-label="Plattformen">${Object.entries(PLATFORMS).map(([key, label]) =>
    tick({ name: `${prefix}${key}`, label, value: chosen.includes(key as Surface) }),
  )}</div>`;
