import { html, type TemplateResult } from 'lit-html';

/** The size of a sign: 16 pixels, 14 beside small text, 12 beside counts. */
type Size = 'm' | 's' | 'xs';

/** A sign from the page's sprite (`icons.svg`). It only decorates: the words stand beside it or in a label. */
export function icon(name: string, size: Size = 'm'): TemplateResult {
  return html`<svg class="i ${size === 'm' ? '' : size}" aria-hidden="true"><use href="#i-${name}"></use></svg>`;
}
