// A message's text with its addresses as links. Where one leads, the page that shows the text knows.
import { html, type TemplateResult } from 'lit-html';

/** The address ends before the punctuation that ends the sentence around it. */
const ADDRESS = /(https?:\/\/[^\s<>"]*[^\s<>"'.,;:!?)\]}…])/i;

export function linkedText(text: string, open: (address: string) => void): (string | TemplateResult)[] {
  return text
    .split(ADDRESS)
    .map((part, index) =>
      index % 2 ? html`<button type="button" class="link" @click=${() => open(part)}>${part}</button>` : part,
    );
}
