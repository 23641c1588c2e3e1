import type { TemplateResult } from 'lit-html';
import { html, unsafeStatic } from 'lit-html/static.js';

/** The size of a sign: 16 pixels, 14 beside small text, 12 beside counts. */
type Size = 'm' | 's' | 'xs';

/** A long list draws thousands of signs: each kind is one template without anything to fill in. */
const signs = new Map<string, TemplateResult>();

/** A sign from the page's sprite (`icons.svg`). It only decorates: the words stand beside it or in a label. */
export function icon(name: string, size: Size = 'm'): TemplateResult {
  const key = `${name} ${size}`;
  const sign = signs.get(key) ?? draw(unsafeStatic(name), unsafeStatic(size === 'm' ? '' : ` ${size}`));
  signs.set(key, sign);
  return sign;
}

const draw = (name: ReturnType<typeof unsafeStatic>, size: ReturnType<typeof unsafeStatic>) =>
  html`<svg class="i${size}" aria-hidden="true"><use href="#i-${name}"></use></svg>`;
