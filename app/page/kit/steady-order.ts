// What news bring up or down moves no row under the pointer, nor under the keyboard's focus: the next press is meant for
// what stands there. Once both are gone, or nobody has touched them for a while, the list is in order again.
import { drawNews } from './blind-press.ts';

/** After so many milliseconds, somebody has only left the pointer there. */
const RESTING = 20_000;

export interface SteadyOrder {
  /** Whether somebody may be about to press something in the list. */
  isHeld(): boolean;
  /** The items in their order. While the list is held, they stand as before, and new ones come behind them. */
  arrange<Item>(items: readonly Item[], keyOf: (item: Item) => string): readonly Item[];
}

export function createSteadyOrder(id: string, redraw: () => void): SteadyOrder {
  const putInOrder = () => drawNews(redraw);
  let order: readonly string[] = [];
  let observedList: Element | undefined;
  let isUsed = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function use(): void {
    isUsed = true;
    clearTimeout(timer);
    timer = setTimeout(() => {
      isUsed = false;
      putInOrder();
    }, RESTING);
  }
  function observe(list: Element): void {
    if (list === observedList) return;
    observedList = list;
    for (const type of ['pointermove', 'keydown', 'focusin']) list.addEventListener(type, use);
    for (const type of ['mouseleave', 'focusout']) list.addEventListener(type, () => setTimeout(putInOrder));
    use();
  }
  function isHeld(): boolean {
    const list = document.getElementById(id);
    if (!list) return false;
    observe(list);
    return isUsed && (list.matches(':hover') || list.contains(document.activeElement));
  }
  return {
    isHeld,
    arrange(items, keyOf) {
      if (!isHeld()) {
        order = items.map(keyOf);
        return items;
      }
      const all = new Map(items.map((item) => [keyOf(item), item]));
      const stood = order.flatMap((key) => all.get(key) ?? []);
      const arranged = [...new Set([...stood, ...items])];
      order = arranged.map(keyOf);
      return arranged;
    },
  };
}
