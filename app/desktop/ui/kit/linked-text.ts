// A message's text with its addresses as links, which open in the user's own browser.
import { html, type TemplateResult } from 'lit-html';
import { requestOrTell } from './request-or-tell.ts';

/** The address ends before the punctuation that ends the sentence around it. */
const ADDRESS = /(https?:\/\/[^\s<>"]*[^\s<>"'.,;:!?)\]}…])/i;

export function linkedText(text: string): (string | TemplateResult)[] {
  return text
    .split(ADDRESS)
    .map((part, index) =>
      index % 2
        ? html`<button type="button" class="link" @click=${() => requestOrTell('open-link', part)}>${part}</button>`
        : part,
    );
}
