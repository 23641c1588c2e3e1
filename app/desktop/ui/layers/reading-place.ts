// A slim view scrolls as a whole, a wide one by its parts. A reader in its middle stays there when a pane beside it
// opens or closes.
//   const place = createReadingPlace({ slim: 640, rows: 'li', signal });
//   html`<div @scrollend=${place.note}>…`      place.follow(element)   after drawing
import { jumpTo } from '../../../page/kit/jump-to.ts';

/** A row that is nearly gone isn't read any more; the head of a part may lie above it. */
const HIDDEN = 60;

export interface ReadingPlace {
  /** Notes what is being read, whenever something has stopped scrolling. */
  readonly note: AddEventListenerOptions & { handleEvent(event: Event): void };
  follow(view: HTMLElement | null | undefined): void;
}

/** A view with less than `slim` pixels of width scrolls as a whole. `resized` draws what depends on the size. */
export function createReadingPlace(parts: {
  readonly slim: number;
  readonly rows: string;
  readonly signal: AbortSignal;
  resized?(): void;
}): ReadingPlace {
  let view: HTMLElement | undefined;
  let line: Element | undefined;
  let wasSlim: boolean | undefined;
  const isSlim = () => (view?.clientWidth ?? 0) < parts.slim;

  const observer = new ResizeObserver(() => {
    parts.resized?.();
    const before = wasSlim;
    wasSlim = isSlim();
    if (before !== undefined && wasSlim !== before && line?.isConnected) jumpTo(line, 'start');
  });
  parts.signal.addEventListener('abort', () => observer.disconnect());

  return {
    note: {
      capture: true,
      passive: true,
      handleEvent({ target }) {
        const scroller = target as Element;
        // A chat inside keeps to its own end. And after a change of width, everything has moved already.
        if (scroller.matches('[role=log]') || isSlim() !== wasSlim) return;
        const { top } = scroller.getBoundingClientRect();
        const rows = scroller.scrollTop > 0 ? [...scroller.querySelectorAll(parts.rows)] : [];
        line = rows.find((row) => row.getBoundingClientRect().bottom > top + HIDDEN);
      },
    },
    follow(next) {
      if (!next || next === view) return;
      if (view) observer.unobserve(view);
      view = next;
      observer.observe(next);
    },
  };
}
