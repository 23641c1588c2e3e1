// All countries and territories in the reader's language. What is kept and sent is always the German name.
//   countryField({ name: 'country', label: t('Land'), value })
import { html, render, type TemplateResult } from 'lit-html';
import { COUNTRY_CODES } from '../../shared/countries.ts';
import { locale, t } from '../texts.ts';
import { icon } from './icon.ts';

export interface Country {
  readonly code: string;
  /** The German name, which is kept. */
  readonly name: string;
  readonly label: string;
}

const lists = new Map<string, readonly Country[]>();

export function countries(language: string = locale()): readonly Country[] {
  const known = lists.get(language);
  if (known) return known;
  const namesIn = (wanted: string) => new Intl.DisplayNames(wanted, { type: 'region' });
  const [german, shown] = [namesIn('de'), namesIn(language)];
  const list = COUNTRY_CODES.map((code) => ({
    code,
    name: german.of(code) ?? code,
    label: shown.of(code) ?? code,
  }));
  list.sort((a, b) => a.label.localeCompare(b.label, language));
  lists.set(language, list);
  return list;
}

/** A code gives its country's name; anything else stays as it is. */
export const countryName = (value: string): string =>
  countries().find(({ code }) => code === value.toUpperCase())?.name ?? value;

/** What the reader's language calls the country with this German name; anything else stays as it is. */
export const countryLabel = (value: string): string => countries().find(({ name }) => name === value)?.label ?? value;

function options(value: string): TemplateResult {
  const name = countryName(value);
  const list = countries();
  const own = name && !list.some((country) => country.name === name) ? [{ name, label: name }] : [];
  return html`<option value="">${t('Land auswählen')}</option>${[...list, ...own].map(
    (country) => html`<option value=${country.name} ?selected=${country.name === name}>${country.label}</option>`,
  )}`;
}

export interface CountryField {
  readonly name: string;
  readonly label: string;
  readonly id?: string;
  readonly value?: string;
  readonly className?: string;
}

/** The field without its label, which stands elsewhere. */
export const countryPick = ({ name, label, id = name, value = '' }: CountryField): TemplateResult =>
  html`<span class="pick wide"><select id=${id} name=${name} aria-label=${label}
    autocomplete="country-name">${options(value)}</select>${icon('open', 's')}</span>`;

export const countryField = (field: CountryField): TemplateResult =>
  html`<label class="field ${field.className ?? ''}"><span>${field.label}</span>${countryPick(field)}</label>`;

/** For scripts that build their forms themselves. */
export const TivoraCountries = Object.freeze({
  create(value = ''): HTMLSelectElement {
    const select = document.createElement('select');
    select.autocomplete = 'country-name';
    render(options(value), select);
    return select;
  },
  set(select: HTMLSelectElement, value = ''): void {
    const name = countryName(value);
    if (![...select.options].some((option) => option.value === name)) select.add(new Option(name, name));
    select.value = name;
  },
  enhance(root: ParentNode = document): void {
    for (const input of root.querySelectorAll<HTMLInputElement>(
      'input:is([autocomplete="country-name"], [id$="-country"])',
    )) {
      const select = TivoraCountries.create(input.value);
      for (const name of ['id', 'name', 'aria-label']) {
        const value = input.getAttribute(name);
        if (value !== null) select.setAttribute(name, value);
      }
      select.required = input.required;
      select.disabled = input.disabled;
      input.replaceWith(select);
    }
  },
});
