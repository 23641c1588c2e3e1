// A text with its addresses as links. Where one leads, the page that shows the text knows.
import { html, type TemplateResult } from 'lit-html';

/** It ends at marks that turn the reading direction: behind one, an address would read as another. */
const ADDRESS = /https?:\/\/[^\s<>"\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]+/gi;
const BARE = /^https?:\/\/$/i;
const CLOSING: Readonly<Record<string, string>> = { ')': '(', ']': '[', '}': '{' };

/** Without what ends the sentence around it. A closing bracket belongs to it when it was opened in it. */
function addressIn(text: string): string {
  const open: Record<string, number> = {};
  for (const sign of text) open[sign] = (open[sign] ?? 0) + 1;
  let end = text.length;
  for (; end > 0; end--) {
    const last = text.charAt(end - 1);
    const opening = CLOSING[last];
    if (opening ? (open[last] ?? 0) <= (open[opening] ?? 0) : !/['’”“»«.,:;!?…]/.test(last)) break;
    open[last] = (open[last] ?? 0) - 1;
  }
  return text.slice(0, end);
}

export function linkedText(text: string, open: (address: string) => void): (string | TemplateResult)[] {
  const parts: (string | TemplateResult)[] = [];
  let done = 0;
  for (const { 0: found, index } of text.matchAll(ADDRESS)) {
    const address = addressIn(found);
    if (BARE.test(address)) continue;
    const press = (event: MouseEvent) => {
      // The right button opens the browser's own menu, where the address can be copied.
      if (event.button === 2) return;
      event.preventDefault();
      open(address);
    };
    parts.push(
      text.slice(done, index),
      html`<a class="link" href=${address} target="_blank" rel="noopener noreferrer" @click=${press} @auxclick=${press}>${address}</a>`,
    );
    done = index + address.length;
  }
  return [...parts, text.slice(done)];
}
