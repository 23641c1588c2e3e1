// Rows of one kind. They have keys: a row that moves keeps its focus and what is open in it.
//   table(['Konto', 'Rolle', num('Punkte')],
//     items.map((item) => ({ key: item.id, cells: [item.name, roleBadge(item.role), number(item.points)] })),
//     { look: 'list' })
// A cell takes text or markup; a missing one is "—". Looks: none inside a panel, `edge` for rows from edge to edge that
// can be chosen, `list` for a page's main list (in a narrow window its rows fold), `dense` with `list` for one line a
// row, `words` where the last column holds sentences.
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { NONE } from '../../../../shared/console/formats.ts';

export type Head = string | { readonly label: string /** Figures stand at the right. */; readonly num?: true };

/** The head of a column with figures. */
export const num = (label: string) => ({ label, num: true }) as const;
/**
 * The head of a column whose values say nothing alone, such as times: a narrow list has no heads, so each value has its
 * name.
 */
export const named = (label: string): Head => ({ label });
export interface Row {
  readonly key: string | number;
  readonly cells: readonly unknown[];
  /** Whether the row is the one that a dialogue beside the list is about. */
  readonly chosen?: boolean;
  /** Whether the row is settled: nobody has to do anything about it any more. */
  readonly done?: boolean;
}

export interface TableLook {
  readonly look?: 'edge' | 'list' | 'list dense' | 'words';
  /** What a screen reader calls the table, where the panel's heading doesn't say it. */
  readonly label?: string;
  /** Said where there are no rows: heads alone look like something that doesn't load. */
  readonly empty?: string;
}

const lookOf = (head: Head | undefined) => (typeof head === 'object' && head.num ? 'num' : nothing);
/** What a value is called in a narrow list, where its column has no head any more. */
const nameOf = (head: Head | undefined) => (typeof head === 'object' ? head.label : nothing);
const cellContent = (cell: unknown) => (cell === null || cell === undefined || cell === '' ? NONE : cell);

export function table(
  heads: readonly Head[],
  rows: readonly Row[],
  { look, label, empty = 'Keine Einträge.' }: TableLook = {},
): TemplateResult {
  const head = (given: Head) =>
    html`<th scope="col" class=${lookOf(given)}>${typeof given === 'string' ? given : given.label}</th>`;
  const row = ({ cells, chosen, done, key }: Row) =>
    html`<tr class=${done ? 'settled' : nothing} data-dashboard-key=${key} aria-selected=${chosen ? 'true' : nothing}>${cells.map(
      (cell, at) => html`<td class=${lookOf(heads[at])} data-head=${nameOf(heads[at])}>${cellContent(cell)}</td>`,
    )}</tr>`;
  return html`<div class="table-wrap ${look ?? ''}"><table aria-label=${label ?? nothing}>
    <thead><tr>${heads.map(head)}</tr></thead>
    <tbody>${repeat(rows, ({ key }) => key, row)}${
      rows.length > 0 ? nothing : html`<tr class="none"><td colspan=${heads.length}>${empty}</td></tr>`
    }</tbody>
  </table></div>`;
}
