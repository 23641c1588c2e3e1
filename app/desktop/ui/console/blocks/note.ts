// Small print: a line for each of its texts, and words that step back in their row.
//   muted('Nur Ansicht')
//   note('Nachweis: bestätigt', html`Geprüft: <b>${date(at)}</b>`)
import { html, type TemplateResult } from 'lit-html';

export const lines = (texts: readonly unknown[]): unknown[] =>
  texts.map((text, at) => (at > 0 ? html`<br>${text}` : text));

export const note = (...texts: readonly unknown[]): TemplateResult => html`<p class="note">${lines(texts)}</p>`;

export const muted = (text: unknown): TemplateResult => html`<span class="muted">${text}</span>`;
