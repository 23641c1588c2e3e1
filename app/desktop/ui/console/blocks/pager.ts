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

/** Where a page's main list begins. */
const windowTop = () => window.scrollTo(0, 0);
/** Another list's panel stands around its ways, or before them. */
export const atPanel = (ways: Element): void =>
  (ways.closest('.panel') ?? ways.previousElementSibling)?.scrollIntoView();

/** The button rests until the next page is there, and that begins at its top. */
export const turning =
  (go: () => unknown, begin: (ways: Element) => void = windowTop) =>
  async ({ currentTarget }: Event): Promise<void> => {
    const button = currentTarget as HTMLButtonElement;
    if (button.ariaDisabled) return;
    const ways = button.parentElement as HTMLElement;
    const wish = wishForCursor();
    // Really disabled, it would lose the focus.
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

/** For lists with words of their own for it. */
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

/** A page of a list with its place: after a lost answer, a button that is pressed again leads to the same one. */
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
  /** For the next question; empty for the newest page. */
  readonly at: string;
  /** From 1: the page that stands there. */
  readonly number: number;
  placed<Reply>(reply: Promise<Reply>): Promise<Reply>;
  /** For another filter: the ways from what stands there don't hold in it. */
  first(): void;
  back(): void;
  on(next: string): void;
  pager(next: string | null | undefined, go: () => unknown, note?: unknown): TemplateResult;
  /** All ways at once: those that lead nowhere rest. */
  ways(next: string | null | undefined, go: () => unknown, look?: PagerParts): TemplateResult;
}

interface PagerParts {
  /** To the next page. */
  readonly on?: string;
  /** Says which page it is. */
  readonly counts?: boolean;
  /** A way back to the first page at once. */
  readonly newest?: boolean;
}

const changeThenGo = (change: () => void, go: () => unknown) => () => {
  change();
  return go();
};

export function cursors(): Cursors {
  let path: readonly string[] = [];
  /** To the page that stands there: after a lost answer, all ways still begin at it. */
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
      // Named once more, it leads nowhere.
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
