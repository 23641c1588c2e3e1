// A text with its addresses as links. Where one leads, the page that shows the text knows.
import { html } from 'lit-html';
import { addressesIn } from '../../shared/addresses/addresses-in-text.ts';

/** What stands between the addresses may be drawn otherwise, too. */
export function linkedText(
  text: string,
  open: (address: string) => void,
  between: (words: string) => unknown = (words) => words,
): unknown[] {
  const parts: unknown[] = [];
  let textOffset = 0;
  for (const { address, index } of addressesIn(text)) {
    const press = (event: MouseEvent) => {
      // The right button opens the browser's own menu, where the address can be copied.
      if (event.button === 2) return;
      event.preventDefault();
      open(address);
    };
    parts.push(
      between(text.slice(textOffset, index)),
      html`<a class="link" href=${address} target="_blank" rel="noopener noreferrer" @click=${press} @auxclick=${press}>${address}</a>`,
    );
    textOffset = index + address.length;
  }
  return [...parts, between(text.slice(textOffset))];
}
