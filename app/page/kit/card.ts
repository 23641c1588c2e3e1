// Something that somebody has posted: who and when, what, and what one can do with it.
//   card({ face: person({ … }), name, at, title, body, foot })
// Each part takes text or markup; what is left out leaves no gap.
import { html, nothing, type TemplateResult } from 'lit-html';
import { timeTag } from './time.ts';

export interface Card {
  readonly face: unknown;
  readonly name: unknown;
  readonly at: number;
  /** Behind the name, such as a rating; and at the end of the line, such as "⋯". */
  readonly about?: unknown;
  readonly more?: unknown;
  readonly title?: unknown;
  /** A passage of the page. */
  readonly quote?: string;
  readonly body?: unknown;
  readonly foot?: unknown;
}

export const card = ({ face, name, at, about, more, title, quote, body, foot }: Card): TemplateResult =>
  html`<article class="card">
    <div class="meta">${face}<b class="cut" dir="auto">${name}</b>${about}${timeTag(at)}${more}</div>
    ${title ? html`<h3 dir="auto">${title}</h3>` : nothing}
    ${quote ? html`<blockquote dir="auto"><span>${quote}</span></blockquote>` : nothing}
    ${body ? html`<div class="words" dir="auto">${body}</div>` : nothing}
    ${foot ? html`<footer>${foot}</footer>` : nothing}
  </article>`;
