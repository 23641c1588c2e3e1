// Pieces of a document that is written as text.

export const sign = (name: string, size = ''): string =>
  `<svg class="i ${size}" aria-hidden="true"><use href="#i-${name}"></use></svg>`;
