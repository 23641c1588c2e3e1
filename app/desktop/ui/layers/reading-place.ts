// A slim board scrolls as a whole, a wide one by its parts. Whoever reads in its middle stays there when a pane beside
// it opens or closes.
import { jumpTo } from '../../../shared/page/kit/jump-to.ts';

const isSlim = (board: Element) => board.clientWidth < 640;
/** Below the head of its part, a row shows at least a line. */
const HIDDEN = 60;

export interface ReadingPlace {
  /** Something has come to rest. */
  note(event: Event): void;
  /** The board has its size. */
  keep(board: HTMLElement): void;
}

export function createReadingPlace(): ReadingPlace {
  let line: Element | undefined;
  let wasSlim: boolean | undefined;
  return {
    note({ target, currentTarget }) {
      const scroller = target as Element;
      // A chat inside has its own end, and another width has moved everything already.
      if (scroller.matches('[role=log]') || isSlim(currentTarget as Element) !== wasSlim) return;
      const { top } = scroller.getBoundingClientRect();
      const rows = scroller.scrollTop > 0 ? [...scroller.querySelectorAll('.paged li')] : [];
      line = rows.find((row) => row.getBoundingClientRect().bottom > top + HIDDEN);
    },
    keep(board) {
      const before = wasSlim;
      wasSlim = isSlim(board);
      if (before !== undefined && wasSlim !== before && line?.isConnected) jumpTo(line, 'start');
    },
  };
}
