// The parts of a sheet. Pressed, a panel or a figure tells all that it says, and leads to the page it is about.
//   sheet(panel(…), row(panel(…), panel(…)))                  parted by hairlines
//   panel({ title: 'Gäste', detail: 'letzte 30 Tage', health: 'attention' }, table(…))
//   figure({ label: 'Konten', value: number(accounts), note: 'insgesamt', history: [{ at, value }] })
//   facts([['Version', version], ['Größe', bytes(size)]])
//   fold('earlier', 'Frühere Einreichungen', html`…`)         stays as its reader left it
//   nothingHere('Keine passenden Konten gefunden.')
import { html, nothing, type TemplateResult } from 'lit-html';
import { icon } from '../../../../page/kit/icon.ts';
import { NONE } from '../../../../shared/console/formats.ts';
import type { ShownHealth } from '../../../../shared/console/navigation-health.ts';
import type { ConsolePage } from '../../../../shared/console/pages.ts';
import { lineChart, type Point } from './line-chart.ts';
import { sign } from './signs.ts';

const FRAMES: Readonly<Partial<Record<ShownHealth, string>>> = { attention: 'has-warning', critical: 'has-incident' };

const frame = (health: ShownHealth | undefined) => (health && FRAMES[health]) ?? '';

export const freshness = (fresh: boolean): string => (fresh ? 'current' : 'last-known');

export interface Panel {
  readonly title: string;
  /** Small print beside the title. */
  readonly detail?: unknown;
  /** How things are, as a sign in the panel's head, where nothing in it shows where to look. */
  readonly health?: ShownHealth | undefined;
  /** Whether it shows how things are now, where that can be told. */
  readonly fresh?: boolean;
  /** The page to which the panel leads; without one, a press shows its details. */
  readonly page?: ConsolePage;
  /**
   * `intro` lies on the frame and says what the page is about; `repeats` hides a title that is the page's. An `area` has
   * its tools on the frame, and what it found in a `.found`.
   */
  readonly look?: 'intro' | 'repeats' | 'area';
  /** Buttons at the end of the panel's head. */
  readonly deeds?: unknown;
}

export const panel = (
  { title, detail, health, fresh, page, look, deeds }: Panel,
  ...content: readonly unknown[]
): TemplateResult =>
  html`<section class="panel ${look ?? ''} ${frame(health)}" data-detail-title=${title} data-detail-page=${page ?? nothing}
    data-health=${health ?? nothing} data-freshness=${fresh === undefined ? nothing : freshness(fresh)}>
    <header>${health ? sign() : nothing}<h2><button type="button" class="tile-head" aria-haspopup="dialog"
      aria-label=${`Details · ${title}`}>${title}</button></h2>${detail ? html`<small>${detail}</small>` : nothing}${deeds ?? nothing}</header>
    <div class="body">${content}</div>
  </section>`;

export const sheet = (...parts: readonly unknown[]): TemplateResult => html`<div class="sheet">${parts}</div>`;
/** Parts beside each other; in a narrow window one below the other. */
export const row = (...parts: readonly unknown[]): TemplateResult => html`<div class="row">${parts}</div>`;

export interface Figure {
  readonly label: string;
  /** The value as text; a missing one is shown as "—". */
  readonly value: unknown;
  readonly note?: unknown;
  readonly health?: ShownHealth | undefined;
  readonly page?: ConsolePage;
  /** Drawn in place of the note. */
  readonly chart?: unknown;
  /** Earlier values, drawn as a small curve below all else. */
  readonly history?: readonly Point[];
  /** What a press does in place of showing the details; `label` says it. */
  readonly press?: { readonly label: string; run(): unknown };
}

export function figure({ label, value, note, health, page, chart, history = [], press }: Figure): TemplateResult {
  const shownValue = value === null || value === undefined || value === '' ? NONE : value;
  // The page's own press would open the details as well.
  const run = (event: MouseEvent) => {
    event.preventDefault();
    press?.run();
  };
  return html`<div class="metric ${frame(health)}" data-detail-title=${label} data-detail-page=${page ?? nothing}
    data-health=${health ?? nothing} @click=${press ? run : null}><button type="button" class="tile-head" aria-haspopup="dialog"
      aria-label=${press?.label ?? `${label}: ${shownValue}. Details öffnen`}><span>${health ? sign() : nothing}${label}</span>
      <b>${shownValue}</b></button>${chart ?? (note ? html`<small>${note}</small>` : nothing)}${
        history.length > 0 ? lineChart(history, { spark: true }) : nothing
      }</div>`;
}

/** Whether a value is a long word, such as a payment provider's id: it breaks where its column ends. */
const isLongWord = (value: unknown) => typeof value === 'string' && /\S{24}/.test(value);

/** Whether a value is an amount, such as "281.72 MiB": the unit stays beside its number. */
const isAmount = (value: unknown) => typeof value === 'string' && /^[\d.,]+ \S+$/.test(value);

const lookOf = (value: unknown) => (isLongWord(value) ? 'long' : isAmount(value) ? 'figure' : nothing);

/** Names and values in as many columns as fit; `one` has a single column, `across` sets each value below its name. */
export const facts = (
  rows: readonly (readonly [name: unknown, value: unknown])[],
  heads: readonly [string, string] = ['Angabe', 'Wert'],
  look: '' | 'one' | 'across' = '',
): TemplateResult =>
  html`<div class="table-wrap facts ${look}"><table><thead><tr>${heads.map((head) => html`<th scope="col">${head}</th>`)}</tr></thead>
    <tbody>${rows.map(([name, value]) => html`<tr><td>${name}</td><td class=${lookOf(value)}>${value ?? NONE}</td></tr>`)}</tbody></table></div>`;

export const fold = (key: string, words: unknown, content: unknown, open = false): TemplateResult =>
  html`<details class="fold" data-state-key=${key} ?open=${open}><summary>${icon('shut', 's')}${words}</summary>
    <div>${content}</div></details>`;

export const nothingHere = (text: string): TemplateResult => html`<p class="nothing">${text}</p>`;
