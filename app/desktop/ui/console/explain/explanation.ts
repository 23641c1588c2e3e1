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
// biome-ignore lint/performance/useDomNodeTextContent: the text as it is read, without what is folded away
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

/** Explains a control. Its title is handed over, since the kit's tooltips take it away while the pointer is there. */
function controlText(control: Element, title: string): string {
  const { labels, placeholder } = control as HTMLInputElement;
  const label = [control.ariaLabel, readIn(control), labels?.[0]?.textContent, placeholder, title]
    .map(plain)
    .find(Boolean);
  const panel = control.closest('.panel');
  const about = panel ? describe(titleOf(panel)) : CONTROL;
  return `${label ?? 'Eingabe'}\n${title && title !== label ? title : about}`;
}

/**
 * Whether an explanation would lie on the rows of a list that is longer than the window: there, only the list's head
 * explains it.
 */
const coversRows = (tile: Element, target: Element) =>
  tile.getBoundingClientRect().height > window.innerHeight && !target.closest('.panel > header');

/** The explanation of the nearest element around the target that has one. */
export function explanationOf(target: Element): Explained | undefined {
  const explained = target.closest<HTMLElement | SVGElement>('[data-admin-help]');
  const control = target.closest(CONTROLS);
  const cell = target.closest<HTMLTableCellElement>('tbody td');
  const tile = target.closest(TILES);
  const near = [explained, control, cell, tile].filter((each) => each !== null);
  // The innermost element counts: all others contain it.
  const element = near.find((each) => near.every((other) => other.contains(each)));
  // An explanation at the door would cover the ways in.
  if (!element?.closest(PLACE) || element.closest('.door, #admin-help-toggle')) return undefined;
  if (element === explained) return { element, text: () => explained.dataset.adminHelp ?? '' };
  // A tile's name is a button for the keyboard's sake: it stands for the whole tile.
  if (tile && (element === tile || element.matches('.tile-head'))) {
    if (coversRows(tile, target)) return undefined;
    const excerpt = () => readIn(tile).slice(0, EXCERPT);
    return { element: tile, text: () => `${describe(titleOf(tile))}\nAktueller Ausschnitt: ${excerpt()}` };
  }
  const { title } = element as HTMLElement;
  return { element, text: () => (element === cell ? cellText(cell) : controlText(element, title)) };
}
