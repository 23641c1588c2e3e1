// Values that a style sheet reads from one element: a style attribute would be refused by the page's content policy.
//   html`<img ${cssValues({ ratio: 1.5 })}>`      var(--ratio)
import { noChange } from 'lit-html';
import { Directive, directive, type ElementPart } from 'lit-html/directive.js';

type CssValues = Readonly<Record<string, number | string | undefined>>;

class Values extends Directive {
  render(_values: CssValues) {
    return noChange;
  }
  override update(part: ElementPart, [values]: [CssValues]) {
    const { style } = part.element as HTMLElement;
    for (const [name, value] of Object.entries(values)) {
      if (value === undefined) style.removeProperty(`--${name}`);
      else style.setProperty(`--${name}`, String(value));
    }
    return noChange;
  }
}
export const cssValues = directive(Values);
