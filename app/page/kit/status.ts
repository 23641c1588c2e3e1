// One line that says how something went, where it happened. For what concerns the whole window: toast.ts
//   statusLine({ text })                            an empty one keeps its place for screen readers, and shows nothing
//   statusLine({ text, tone: 'bad' })               something went wrong
//   statusLine({ text, action: html`<button …>` })  with what can be done about it
import { html, nothing, type TemplateResult } from 'lit-html';

export interface Status {
  readonly text: unknown;
  readonly tone?: 'bad' | undefined;
  readonly action?: TemplateResult;
}

export const statusLine = ({ text, tone, action }: Status): TemplateResult =>
  html`<div class="status ${tone === 'bad' ? 'err' : ''}" role=${tone === 'bad' ? 'alert' : 'status'}
    >${text ? html`<p>${text}</p>` : nothing}${text ? action : nothing}</div>`;
