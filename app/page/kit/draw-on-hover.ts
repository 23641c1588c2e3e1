// Draws on hover or focus. Most rows of a long list are never touched: what shows only under the pointer or the focus
// is drawn when either first comes to the row.
import { nothing, type TemplateResult } from 'lit-html';
import { AsyncDirective } from 'lit-html/async-directive.js';
import { type ChildPart, directive, type PartInfo } from 'lit-html/directive.js';

class WhenTouched extends AsyncDirective {
  #draw: () => TemplateResult | typeof nothing = () => nothing;
  #touched = false;

  constructor(info: PartInfo) {
    super(info);
    const row = ((info as ChildPart).parentNode as Element).closest('li');
    for (const event of ['pointerover', 'focusin']) row?.addEventListener(event, this.#touch, { once: true });
  }
  readonly #touch = () => {
    if (this.#touched) return;
    this.#touched = true;
    this.setValue(this.#draw());
  };
  render(now: boolean, draw: () => TemplateResult, before?: () => TemplateResult): unknown {
    this.#draw = draw;
    this.#touched ||= now;
    return this.#touched ? draw() : (before?.() ?? nothing);
  }
}

/** `now` is for a row that always shows it, `before` stands there until then. */
export const drawOnHover = directive(WhenTouched);
