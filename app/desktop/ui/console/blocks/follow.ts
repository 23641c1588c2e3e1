// A field follows the server until somebody types in it; then it keeps what was typed, whatever is loaded.
//   html`<input name="title" .defaultValue=${live(settings.title)}>`         lit-html's `live`; `.defaultChecked` for ticks
//   html`<select name="language">${optionsOf(LANGUAGES)}${chosen(settings.language)}</select>`
// So each field tells by itself whether it was touched. `fields()` binds them like this.
import { html, noChange, type TemplateResult } from 'lit-html';
import { type ChildPart, Directive, directive } from 'lit-html/directive.js';

export type Control = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

export const controlsIn = (place: Element): Control[] => [
  ...place.querySelectorAll<Control>('input, textarea, select'),
];

/** What a field shows while nobody has touched it. */
export function givenValue(control: Control): string {
  if (control instanceof HTMLSelectElement)
    return ([...control.options].find(({ defaultSelected }) => defaultSelected) ?? control.options[0])?.value ?? '';
  return isTick(control) ? String(control.defaultChecked) : control.defaultValue;
}

const isTick = (control: Control): control is HTMLInputElement =>
  control.type === 'checkbox' || control.type === 'radio';

const shownValue = (control: Control) => (isTick(control) ? String(control.checked) : control.value);

export const isTyped = (control: Control): boolean => shownValue(control) !== givenValue(control);

/**
 * Takes what stands in the form as the server's values, once they are saved: from now on the fields follow it again.
 */
export function settle(form: HTMLFormElement): void {
  for (const control of controlsIn(form)) {
    if (control instanceof HTMLSelectElement) {
      for (const option of control.options) option.defaultSelected = option.selected;
    } else if (isTick(control)) control.defaultChecked = control.checked;
    else control.defaultValue = control.value;
  }
  form.reset();
}

export const optionsOf = (options: Readonly<Record<string, string>>): TemplateResult[] =>
  Object.entries(options).map(([value, words]) => html`<option value=${value}>${words}</option>`);

/** Chooses a list's option, and stands after all options, so that they are there when it is drawn. */
class Chosen extends Directive {
  render(_value: string) {
    return noChange;
  }
  override update({ parentNode }: ChildPart, [value]: [string]) {
    const list = parentNode as HTMLSelectElement;
    const typed = isTyped(list) ? list.value : undefined;
    // An option that is the default already is left alone: setting it again would disturb somebody who is choosing.
    for (const option of list.options) {
      if (option.defaultSelected !== (option.value === value)) option.defaultSelected = option.value === value;
    }
    if (list.value === (typed ?? value)) return noChange;
    list.value = typed ?? value;
    // The typed option is no longer offered.
    if (list.selectedIndex < 0) list.value = value;
    return noChange;
  }
}
export const chosen = directive(Chosen);
