// Finding a function among a hundred, in a form. What is hidden keeps its value, and is sent like the others.
//   const filter = functionFilter(offered);                                     once for each form
//   html`${filter.draw(edit.redraw)}${offered.map((each) => html`<label ?hidden=${!filter.shows(each)}>…`)}`
import { html, type TemplateResult } from 'lit-html';
import { enterStays } from '../../../../page/kit/enter-to-send.ts';
import { icon } from '../../../../page/kit/icon.ts';
import { optionsOf } from '../blocks/follow.ts';
import type { FunctionCaption } from './captions.ts';

const ALL = 'Alle Funktionsbereiche';

export interface FunctionFilter {
  shows(each: FunctionCaption): boolean;
  draw(redraw: () => void): TemplateResult;
}

export function functionFilter(offered: readonly FunctionCaption[]): FunctionFilter {
  const categories = [...new Set(offered.map(({ category }) => category))].sort();
  const options = { '': ALL, ...Object.fromEntries(categories.map((category) => [category, category])) };
  let search = '';
  let chosen = '';
  const shows = ({ caption, category }: FunctionCaption) =>
    (!chosen || chosen === category) && `${caption} ${category}`.toLocaleLowerCase('de').includes(search);
  return {
    shows,
    draw(redraw) {
      const find = ({ currentTarget }: Event) => {
        search = (currentTarget as HTMLInputElement).value.trim().toLocaleLowerCase('de');
        redraw();
      };
      const choose = ({ currentTarget }: Event) => {
        chosen = (currentTarget as HTMLSelectElement).value;
        redraw();
      };
      return html`<div class="filters"><input class="input" type="search" maxlength="100" placeholder="Funktion suchen"
          aria-label="Funktion suchen" @input=${find} @keydown=${enterStays}>
        <span class="pick"><select aria-label="Funktionsbereich filtern" @change=${choose}>${optionsOf(options)}</select>${icon('open', 's')}</span>
        <span class="note" role="status">${offered.filter(shows).length} von ${offered.length} Funktionen</span></div>`;
    },
  };
}
