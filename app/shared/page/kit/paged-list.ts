// A list that is loaded page by page. "Mehr laden" adds below what one reads and moves nothing; the keyboard goes on
// at the first new entry.
//   const posts = createPagedList({ load: (offset) => …{ items, more }, key: ({ id }) => id, row, redraw, signal,
//     nothing: () => empty({ … }) })
//   html`${posts.draw()}`      posts.reload() after a filter changed: a late answer to the earlier one is dropped
import { html, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { t } from '../../../desktop/ui/i18n/runtime.ts';
import { failed, loading } from './states.ts';
import { statusLine } from './status.ts';

export interface Page<Item> {
  readonly items: readonly Item[];
  readonly more: boolean;
}

export interface PagedListOptions<Item> {
  load(offset: number): Promise<Page<Item>>;
  key(item: Item): string;
  /** The content of one list item. */
  row(item: Item): unknown;
  nothing(): TemplateResult;
  redraw(): void;
  readonly signal: AbortSignal;
}

export interface PagedList {
  draw(): TemplateResult;
  reload(): Promise<void>;
}

export function createPagedList<Item>(options: PagedListOptions<Item>): PagedList {
  const { load, key, row, nothing, redraw, signal } = options;
  let items: readonly Item[] = [];
  let offset = 0;
  let more = true;
  let busy = false;
  let problem = '';
  /** Answers belong to the list in which they were asked for. */
  let generation = 0;

  async function next(list?: Element | null): Promise<void> {
    if (busy) return;
    const asked = generation;
    busy = true;
    problem = '';
    redraw();
    const answer = await load(offset).catch((error: Error) => error);
    if (asked !== generation || signal.aborted) return;
    busy = false;
    if (answer instanceof Error) {
      problem = answer.message || t('Bitte erneut versuchen.');
      return redraw();
    }
    const known = new Set(items.map(key));
    // Something new at the top has pushed others on to this page: they stand there already.
    const added = answer.items.filter((item) => !known.has(key(item)));
    const before = items.length;
    items = [...items, ...added];
    offset += answer.items.length;
    more = answer.more && answer.items.length > 0;
    redraw();
    if (added.length) list?.querySelector<HTMLElement>(`li:nth-child(${before + 1})`)?.focus({ preventScroll: true });
  }

  const further = () => {
    const press = ({ currentTarget }: Event) => next((currentTarget as Element).closest('.paged'));
    const button = html`<button type="button" class="btn line" aria-disabled=${busy} @click=${press}>${
      problem ? t('Erneut versuchen') : t('Mehr laden')
    }</button>`;
    return html`<div class="further">${problem ? statusLine({ text: problem, tone: 'bad' }) : ''}${button}</div>`;
  };

  return {
    draw() {
      if (!items.length && problem) return failed(problem, () => next());
      if (!items.length) return more ? loading() : nothing();
      return html`<div class="paged"><ol>${repeat(items, key, (item) => html`<li tabindex="-1">${row(item)}</li>`)}</ol>${
        more ? further() : ''
      }</div>`;
    },
    async reload() {
      generation++;
      items = [];
      offset = 0;
      more = true;
      busy = false;
      await next();
    },
  };
}
