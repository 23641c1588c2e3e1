// What stands in a view's place while there is nothing to show.
//   loading()                                   a quiet line; appears only when it takes a moment
//   empty({ sign: 'hello', heading, text, action })   a sign, or a drawing where somebody could begin
//   failed(text, again)                         says why, and has "Erneut versuchen"
import { html, nothing, type TemplateResult } from 'lit-html';
import { t } from '../texts.ts';
import { icon } from './icon.ts';

export const loading = (text: string = t('Wird geladen …')): TemplateResult =>
  html`<p class="view-state loading" role="status">${text}</p>`;

export interface Empty {
  readonly sign?: string;
  /** A drawing in place of the sign: one in a window. */
  readonly scene?: TemplateResult;
  readonly heading?: string;
  readonly text?: unknown;
  /** A button, or several. */
  readonly action?: unknown;
  readonly className?: string;
}

export const empty = ({
  sign,
  scene,
  heading,
  text,
  action,
  className = '',
}: Empty): TemplateResult => html`<div class="empty ${className}">
    ${scene ?? (sign ? icon(sign) : nothing)}
    ${heading ? html`<h2>${heading}</h2>` : nothing}
    ${text ? html`<p>${text}</p>` : nothing}
    ${action ? html`<div class="acts">${action}</div>` : nothing}
  </div>`;

export const failed = (text: unknown, again: () => unknown, words = t('Erneut versuchen')): TemplateResult =>
  html`<div class="view-state failed" role="alert"><p>${text}</p>
    <button type="button" class="btn line" @click=${again}>${icon('reload', 's')}${words}</button></div>`;
