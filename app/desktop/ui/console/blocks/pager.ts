// The way through a long list.
//   load: () => placed(filter.offset, page.ask('…', { ...filter }))
//   draw: ({ more, offset }) => html`… ${pager(offset, more, 50, turn, 'What the list leaves out.')}`
//   const turn = (next) => { filter.offset = next; return page.refresh(); }
// Where the server names the next page by a cursor:
//   const pages = cursors();                                     once for each view
//   load: () => pages.placed(page.ask('…', { cursor: pages.at }))
//   draw: ({ nextCursor }) => html`… ${pages.pager(nextCursor, page.refresh)}`
//   pages.first()                                                after another filter was chosen
//   html`<div class="below">${pages.ways(nextCursor, page.refresh)}</div>`     each way always in its place
// A page with words of its own for them has `pages.number`, `pages.back()` and `pages.on(nextCursor)`, and
// `pagerButton()`, also for a list that is only a part of its page:
//   pagerButton('Weitere Konten →', () => change({ offset: offset + 50 }), { begin: atPanel })

import { html, nothing, type TemplateResult } from 'lit-html';
import { wishForCursor } from '../../../../page/kit/cursor.ts';

/** Scrolls to where a page's main list begins. */
const windowTop = () => window.scrollTo(0, 0);
/** Scrolls to a list that is only a part of its page: its panel stands around the buttons, or before them. */
export const atPanel = (ways: Element): void =>
  (ways.closest('.panel') ?? ways.previousElementSibling)?.scrollIntoView();

/** A button that turns the page rests until the next one is there, and then scrolls to its top. */
export const turning =
  (go: () => unknown, begin: (ways: Element) => void = windowTop) =>
  async ({ currentTarget }: Event): Promise<void> => {
    const button = currentTarget as HTMLButtonElement;
    if (button.ariaDisabled) return;
    const ways = button.parentElement as HTMLElement;
    const wish = wishForCursor();
    // A really disabled button would lose the focus.
    button.ariaDisabled = 'true';
    try {
      if ((await go()) === true && ways.isConnected) begin(ways);
    } finally {
      button.ariaDisabled = null;
      // On the last page there is no way on, or it rests: the way back beside it takes the focus.
      if (!(button.isConnected && button.matches(':enabled'))) {
        wish.give(ways.querySelector<HTMLElement>('button:enabled'), { preventScroll: true });
      }
    }
  };

/** A single button to another page, for lists that name it in their own words. */
export const pagerButton = (
  label: string,
  go: () => unknown,
  { rests = false, begin }: { readonly rests?: boolean; readonly begin?: typeof atPanel } = {},
): TemplateResult =>
  html`<button type="button" class="btn line small" ?disabled=${rests} @click=${turning(go, begin)}>${label}</button>`;

function draw(back: (() => unknown) | false, next: (() => unknown) | false, note?: unknown): TemplateResult {
  return html`<div class="below">${back ? pagerButton('← Zurück', back) : nothing}${next ? pagerButton('Weitere →', next) : nothing}${
    note ? html`<p class="note">${note}</p>` : nothing
  }</div>`;
}

/**
 * An answer with the place that it belongs to: after a lost one, a button that is pressed again leads to the same page.
 */
export const placed = async <Reply extends object>(offset: number, reply: Promise<Reply>) => ({
  ...(await reply),
  offset,
});

export const pager = (
  offset: number,
  more: boolean,
  step: number,
  go: (offset: number) => unknown,
  note?: unknown,
): TemplateResult =>
  draw(offset > 0 && (() => go(Math.max(0, offset - step))), more && (() => go(offset + step)), note);

export interface Cursors {
  /** The cursor for the next question; empty for the newest page. */
  readonly at: string;
  /** The number of the page that is shown, from 1. */
  readonly number: number;
  placed<Reply>(reply: Promise<Reply>): Promise<Reply>;
  /** Begins anew after another filter was chosen: the cursors found so far don't hold in it. */
  first(): void;
  back(): void;
  on(next: string): void;
  pager(next: string | null | undefined, go: () => unknown, note?: unknown): TemplateResult;
  /** All buttons at once, each always in its place: those that lead nowhere rest. */
  ways(next: string | null | undefined, go: () => unknown, look?: PagerParts): TemplateResult;
}

interface PagerParts {
  /** The label of the button to the next page. */
  readonly on?: string;
  /** Whether the number of the page is shown. */
  readonly counts?: boolean;
  /** Whether a button leads back to the first page at once. */
  readonly newest?: boolean;
}

const changeThenGo = (change: () => void, go: () => unknown) => () => {
  change();
  return go();
};

export function cursors(): Cursors {
  let path: readonly string[] = [];
  /** The path to the page that is shown: after a lost answer, all buttons still begin at it. */
  let shownPath = path;
  const pages: Cursors = {
    get at() {
      return path.at(-1) ?? '';
    },
    get number() {
      return shownPath.length + 1;
    },
    async placed(reply) {
      const askedPath = path;
      const found = await reply;
      shownPath = askedPath;
      return found;
    },
    first() {
      path = [];
      shownPath = path;
    },
    back() {
      path = shownPath.slice(0, -1);
    },
    on(next) {
      // A double press names the same cursor again: followed twice, it would lead nowhere.
      if (next !== shownPath.at(-1)) path = [...shownPath, next];
    },
    pager: (next, go, note) =>
      draw(
        shownPath.length > 0 && changeThenGo(pages.back, go),
        !!next && changeThenGo(() => pages.on(next ?? ''), go),
        note,
      ),
    ways(next, go, { on = 'Weiter →', counts = true, newest = true } = {}) {
      const button = (words: string, change: () => void, rests = false) =>
        pagerButton(words, changeThenGo(change, go), { rests });
      return html`${button('← Zurück', pages.back, shownPath.length === 0)}${counts ? html`<span>Seite ${pages.number}</span>` : nothing}${button(
        on,
        () => pages.on(next ?? ''),
        !next,
      )}${newest ? button('Neueste anzeigen', () => (path = [])) : nothing}`;
    },
  };
  return pages;
}
