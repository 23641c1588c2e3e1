// Pagination: a list that is loaded page by page. "Mehr laden" adds below what one reads and moves nothing; the keyboard
// goes on at the first new entry.
//   const posts = createPagedList({ load: (offset) => …{ items, more }, key: ({ id }) => id, row, redraw, signal,
//     nothing: () => empty({ … }) })
//   html`${posts.draw()}`      posts.reload() after a filter changed: a late answer to the earlier one is dropped
//   posts.refresh()            as much as stands there, as it is now; what didn't change isn't drawn again
import { html, type TemplateResult } from 'lit-html';
import { guard } from 'lit-html/directives/guard.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { t } from '../texts.ts';
import { tryAgain } from '../try-again.ts';
import { drawNews } from './blind-press.ts';
import { wishForCursor } from './cursor.ts';
import { failureText } from './failure.ts';
import { failed, loading } from './states.ts';
import { statusLine } from './status.ts';
import { calendar } from './time.ts';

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
  /** Leaves an item out, such as one that is just being removed. */
  isHidden?(item: Item): boolean;
  /** What is said until the first page is there. */
  waiting?(): string;
  /** The words of the button that loads more. */
  further?(): string;
  /** "Erneut versuchen" while nothing is there; without it, the first page is asked for once more. */
  again?(): unknown;
  /** What stood there when the reader left, in place of the first page. */
  readonly before?: Page<Item> | undefined;
  redraw(): void;
  /** Rows look different once this is another value, such as who reads. */
  depends?(): unknown;
  readonly signal: AbortSignal;
}

export interface PagedList<Item> {
  /** All that is there so far. */
  readonly shown: Page<Item>;
  /** The first page has come. */
  readonly loaded: boolean;
  /** The list could not be loaded, and nothing is there. */
  readonly failed: boolean;
  draw(): TemplateResult;
  reload(): Promise<void>;
  /** Tells whether it shows what there is now. A failure keeps what stood there. */
  refresh(): Promise<boolean>;
  /** Shows an entry in another state. */
  change(item: Item): void;
}

export function createPagedList<Item>(options: PagedListOptions<Item>): PagedList<Item> {
  const { load, key, row, nothing, before, redraw, signal } = options;
  let items = before?.items ?? [];
  let offset = items.length;
  let hasMore = before?.more ?? true;
  let busy = false;
  let problem = '';
  let isLoaded = before !== undefined;
  /** Answers belong to the list in which they were asked for. */
  let generation = 0;
  /** What was asked before a change may tell of the time before it: only the last answer counts. */
  let refreshes = 0;
  const askAgain = options.again ?? (() => next());
  const retry = tryAgain(() => (items.length ? next() : askAgain()), signal);

  async function next(list?: Element | null): Promise<void> {
    if (busy) return;
    const startGeneration = generation;
    const wish = wishForCursor();
    busy = true;
    problem = '';
    redraw();
    const answer = await load(offset).catch((error: Error) => error);
    if (startGeneration !== generation || signal.aborted) return;
    busy = false;
    if (answer instanceof Error) {
      problem = failureText(answer) || t('Bitte erneut versuchen.');
      retry.after(answer);
      return redraw();
    }
    retry.stop();
    const known = new Set(items.map(key));
    // Something new at the top has pushed others on to this page, or further down on it: they stand there already.
    const added = answer.items.filter((item) => !known.has(key(item)) && known.add(key(item)));
    const first = items.length;
    items = [...items, ...added];
    offset += answer.items.length;
    hasMore = answer.more && answer.items.length > 0;
    isLoaded = true;
    redraw();
    if (added.length)
      wish.give(list?.querySelector<HTMLElement>(`li:nth-child(${first + 1})`), { preventScroll: true });
  }

  async function refresh(): Promise<boolean> {
    if (busy) return false;
    const own = ++refreshes;
    const stood = items;
    const fresh = new Map<string, Item>();
    let [place, further] = [0, true];
    try {
      while (further && (place === 0 || fresh.size < items.length)) {
        const page = await load(place);
        // "Mehr laden", another filter and what the reader changed go first.
        if (own !== refreshes || items !== stood || busy || signal.aborted) return false;
        for (const item of page.items) fresh.set(key(item), item);
        place += page.items.length;
        further = page.more && page.items.length > 0;
      }
    } catch {
      return false;
    }
    const known = new Map(items.map((item) => [key(item), item]));
    const same = (item: Item) => {
      const old = known.get(key(item));
      return old && JSON.stringify(old) === JSON.stringify(item) ? old : item;
    };
    items = [...fresh.values()].map(same);
    [offset, hasMore, problem] = [place, further, ''];
    retry.stop();
    isLoaded = true;
    drawNews(redraw);
    return true;
  }

  const further = () => {
    const press = ({ currentTarget }: Event) => next((currentTarget as Element).closest('.paged'));
    const button = html`<button type="button" class="btn line" aria-disabled=${busy} @click=${press}>${
      problem ? t('Erneut versuchen') : (options.further?.() ?? t('Mehr laden'))
    }</button>`;
    return html`<div class="further">${problem ? statusLine({ text: problem, tone: 'bad' }) : ''}${button}</div>`;
  };

  return {
    get shown() {
      return { items, more: hasMore };
    },
    get loaded() {
      return isLoaded;
    },
    get failed() {
      return !items.length && problem !== '';
    },
    refresh,
    change(item) {
      items = items.map((each) => (key(each) === key(item) ? item : each));
      redraw();
    },
    draw() {
      if (!items.length && problem) return failed(problem, askAgain);
      // What was today is yesterday's after midnight.
      const today = calendar();
      const depends = options.depends?.();
      const visible = items.filter((item) => !options.isHidden?.(item));
      if (!items.length) return hasMore ? loading(options.waiting?.()) : nothing();
      return html`<div class="paged"><ol>${repeat(visible, key, (item) => html`<li tabindex="-1" data-share-id=${key(item)}>${guard([item, today, depends], () => row(item))}</li>`)}</ol>${
        hasMore ? further() : ''
      }</div>`;
    },
    async reload() {
      generation++;
      items = [];
      offset = 0;
      hasMore = true;
      busy = false;
      isLoaded = false;
      await next();
    },
  };
}
