// Words and figures that several parts of the page need.
import { html, type TemplateResult } from 'lit-html';
import { isNumber, number } from '../../../../shared/console/formats.ts';

/** A number as text; 0 where nobody counted. */
export const count = (value: unknown): string => number(isNumber(value) ? value : 0);
/** A number as text, which says so where nothing was measured. */
export const measured = (value: unknown): string => (isNumber(value) ? number(value) : 'Nicht gemessen');

export const high = (text: string): TemplateResult => html`<span class="high">${text}</span>`;
export const outside = (address: string, words: string): TemplateResult =>
  html`<a class="link" href=${address} target="_blank" rel="noopener noreferrer">${words}</a>`;
