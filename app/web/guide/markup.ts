// Pieces of a document that is written as text.

export const escaped = (text: string): string =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll('"', '&quot;');

export const sign = (name: string, size = ''): string =>
  `<svg class="i ${size}" aria-hidden="true"><use href="#i-${name}"></use></svg>`;
