// The filters above a list, on the frame.
//   const filter = { search: '', filter: 'all', offset: 0 };     the view's own, sent with each question
//   filters({
//     search: { label: 'Nutzer suchen', placeholder: 'Nutzername, E-Mail oder ID' },
//     choices: [{ name: 'filter', label: 'Anzeigen', options: { all: 'Alle', online: 'Online' } }],
//     values: filter,
//     change(values) { Object.assign(filter, values, { offset: 0 }); return page.refresh(); },
//   })
// Whatever is pressed takes the typed text along. Many options become a list with `list: true`.
import { html, nothing, type TemplateResult } from 'lit-html';
import { icon } from '../../../../page/kit/icon.ts';
import { chosen, optionsOf } from './follow.ts';

export interface Choice {
  readonly name: string;
  /** What a screen reader calls the choice. */
  readonly label: string;
  /** Each value and its words, in the order in which they are offered. */
  readonly options: Readonly<Record<string, string>>;
  readonly list?: true;
  /** Whether the choice stands before the search. */
  readonly first?: true;
  /** Whether choosing from a list changes nothing until the search is sent, which takes the choice along. */
  readonly waits?: true;
}

export interface Filters {
  readonly search?: {
    readonly label: string;
    readonly placeholder: string;
    readonly length?: number;
    /** Whether each letter counts at once, since all that is searched is on the page already. */
    readonly live?: true;
  };
  readonly choices?: readonly Choice[];
  /** The current values: `search`, and one for each choice. Whatever else the object holds is left alone. */
  readonly values: object;
  /** Further buttons beside the filters. */
  readonly deeds?: unknown;
  /** Words at the right end, such as how many entries there are. */
  readonly note?: unknown;
  change(values: Readonly<Record<string, string>>): unknown;
}

/** For a search field's `search` event: emptied by its cross or by Escape, the field shows the whole list again. */
export function whenCleared({ currentTarget }: Event): void {
  const field = currentTarget as HTMLInputElement;
  if (!field.value) field.form?.requestSubmit();
}

export function filters({ search, choices = [], values, deeds, note, change }: Filters): TemplateResult {
  const current = values as Readonly<Record<string, string>>;
  function apply(event: Event, changed: Readonly<Record<string, string>> = {}): void {
    event.preventDefault();
    const place = (event.currentTarget as Element).closest('.filters');
    const field = place?.querySelector<HTMLInputElement>('.find input');
    const chosenIn = (name: string) => place?.querySelector<HTMLSelectElement>(`select[name="${name}"]`)?.value;
    const kept = Object.fromEntries(choices.map(({ name }) => [name, chosenIn(name) ?? current[name] ?? '']));
    change({ ...kept, ...(field && { search: field.value }), ...changed });
  }
  const pills = ({ name, label, options }: Choice) =>
    html`<div class="pills" role="group" aria-label=${label}>${Object.entries(options).map(
      ([value, words]) => html`<button type="button" aria-pressed=${current[name] === value}
        @click=${(event: Event) => apply(event, { [name]: value })}>${words}</button>`,
    )}</div>`;
  const list = ({ name, label, options, waits }: Choice) =>
    html`<span class="pick"><select name=${name} aria-label=${label} @change=${waits ? null : apply}>${optionsOf(options)}${chosen(current[name] ?? '')}</select>${icon('open', 's')}</span>`;
  // Typed words stay until they are sent: only another search changes the field.
  const find =
    search &&
    html`<form class="find" @submit=${apply}><input type="search" aria-label=${search.label}
      placeholder=${search.placeholder} maxlength=${search.length ?? nothing} .defaultValue=${current.search ?? ''} .value=${current.search ?? ''}
      @input=${search.live ? apply : null} @search=${search.live ? null : whenCleared}>${search.live ? nothing : html`<button class="btn small quiet">Suchen</button>`}</form>`;
  const shown = (isFirst: boolean) =>
    choices
      .filter(({ first = false }) => first === isFirst)
      .map((choice) => (choice.list ? list(choice) : pills(choice)));
  return html`<div class="filters">${shown(true)}${find ?? nothing}${shown(false)}${deeds ?? nothing}${
    note ? html`<p class="note">${note}</p>` : nothing
  }</div>`;
}
