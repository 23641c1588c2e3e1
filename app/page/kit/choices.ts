// A choice of one among several, by pointer or arrow keys; for Tab the row is one stop.
//   choices({ look: 'lines', label: t('Ansicht'), options: [{ value, label, note }], chosen, choose, panel })
//   lines   tabs of a view; `panel` is the id of what they change, an element with the role "tabpanel"
//   pills   a filter
//   modes   two or three that stand for each other
import { html, nothing, type TemplateResult } from 'lit-html';

export interface Choice<Value extends string> {
  readonly value: Value;
  readonly label: unknown;
  /** Small and quiet behind the label, such as a count. */
  readonly note?: unknown;
  readonly id?: string;
}

export interface Choices<Value extends string> {
  readonly look: 'lines' | 'pills' | 'modes';
  /** What is chosen here, for anyone who can't see it. */
  readonly label: string;
  readonly options: readonly Choice<Value>[];
  /** The chosen value, or nothing while none is chosen. */
  readonly chosen: Value | undefined;
  readonly panel?: string;
  choose(value: Value): unknown;
}

function move(event: KeyboardEvent): void {
  const buttons = [...(event.currentTarget as Element).querySelectorAll('button')];
  const at = buttons.indexOf(event.target as HTMLButtonElement);
  const next = { ArrowRight: at + 1, ArrowDown: at + 1, ArrowLeft: at - 1, ArrowUp: at - 1, Home: 0, End: -1 }[
    event.key
  ];
  if (next === undefined || event.altKey || event.ctrlKey || event.metaKey) return;
  event.preventDefault();
  const button = buttons.at(next % buttons.length);
  button?.focus();
  button?.click();
}

export function choices<Value extends string>(given: Choices<Value>): TemplateResult {
  const { look, label, options, chosen, panel, choose } = given;
  const tabs = look === 'lines';
  const option = ({ value, label: words, note, id }: Choice<Value>) => {
    const on = value === chosen;
    const first = on || (value === options[0]?.value && !options.some((other) => other.value === chosen));
    return html`<button type="button" role=${tabs ? 'tab' : 'radio'} id=${id ?? nothing} tabindex=${first ? 0 : -1}
      aria-selected=${tabs ? on : nothing} aria-checked=${tabs ? nothing : on} aria-controls=${panel ?? nothing}
      @click=${() => on || choose(value)}>${words}${note === undefined ? nothing : html` <small>${note}</small>`}</button>`;
  };
  return html`<div class=${look} role=${tabs ? 'tablist' : 'radiogroup'} aria-label=${label} @keydown=${move}>${options.map(option)}</div>`;
}
