// What an element of the console says about itself. It is made when somebody wants to see it: nothing has to be written
// onto thousands of cells that nobody points at.
import { COLUMNS, CONTROL, describe } from './descriptions.ts';

const TILES = '.metric, .panel';
const CONTROLS = 'button, nav a, input, select, textarea';
const PLACE = '.content, dialog, .top, nav';
const EXCERPT = 550;

export interface Explained {
  readonly element: Element;
  text(): string;
}

const plain = (text: string | null | undefined) => (text ?? '').replace(/\s+/g, ' ').trim();
// biome-ignore lint/performance/useDomNodeTextContent: as it is read, without what is folded away
const readIn = (element: Element) => plain((element as HTMLElement).innerText ?? element.textContent);
const titleOf = (tile: Element | null) =>
  tile instanceof HTMLElement
    ? tile.dataset.detailTitle || plain(tile.querySelector('h2, .metric span')?.textContent)
    : '';

function cellText(cell: HTMLTableCellElement): string {
  const heads = cell.closest('table')?.querySelectorAll('thead th');
  const head = plain(heads?.[cell.cellIndex]?.textContent) || 'Wert';
  const about = Object.hasOwn(COLUMNS, head) ? COLUMNS[head] : describe(titleOf(cell.closest(TILES)));
  return `${head}: ${readIn(cell)}\n${about}`;
}

/** `title`: while the pointer is there, the tooltips of the kit keep it. */
function controlText(control: Element, title: string): string {
  const { labels, placeholder } = control as HTMLInputElement;
  const label = [control.ariaLabel, readIn(control), labels?.[0]?.textContent, placeholder, title]
    .map(plain)
    .find(Boolean);
  const panel = control.closest('.panel');
  const about = panel ? describe(titleOf(panel)) : CONTROL;
  return `${label ?? 'Eingabe'}\n${title && title !== label ? title : about}`;
}

/** Over a list that is longer than the window it would lie on its rows: there, the list's name tells. */
const coversRows = (tile: Element, target: Element) =>
  tile.getBoundingClientRect().height > window.innerHeight && !target.closest('.panel > header');

/** The nearest that has something to say. */
export function explanationOf(target: Element): Explained | undefined {
  const explained = target.closest<HTMLElement | SVGElement>('[data-admin-help]');
  const control = target.closest(CONTROLS);
  const cell = target.closest<HTMLTableCellElement>('tbody td');
  const tile = target.closest(TILES);
  const near = [explained, control, cell, tile].filter((each) => each !== null);
  // What others contain stands further out.
  const element = near.find((each) => near.every((other) => other.contains(each)));
  // At the door, it would cover the ways in.
  if (!element?.closest(PLACE) || element.closest('.door, #admin-help-toggle')) return undefined;
  if (element === explained) return { element, text: () => explained.dataset.adminHelp ?? '' };
  // The name of a tile is a button for the keyboard's sake: it stands for the tile.
  if (tile && (element === tile || element.matches('.tile-head'))) {
    if (coversRows(tile, target)) return undefined;
    const excerpt = () => readIn(tile).slice(0, EXCERPT);
    return { element: tile, text: () => `${describe(titleOf(tile))}\nAktueller Ausschnitt: ${excerpt()}` };
  }
  const { title } = element as HTMLElement;
  return { element, text: () => (element === cell ? cellText(cell) : controlText(element, title)) };
}
