// What news bring up or down moves no row under the pointer, nor under the keyboard's focus: the next press is meant for
// what stands there. Once both are gone, the list is in order again.

export interface SteadyOrder {
  /** Somebody is about to press something in it. */
  isHeld(): boolean;
  /** As they stood before while that is so; new ones come behind them. */
  arrange<Item>(items: readonly Item[], keyOf: (item: Item) => string): readonly Item[];
}

export function createSteadyOrder(id: string, redraw: () => void): SteadyOrder {
  let order: readonly string[] = [];
  let observedList: Element | undefined;
  const later = () => setTimeout(redraw);

  function isHeld(): boolean {
    const list = document.getElementById(id);
    if (!list) return false;
    if (list !== observedList) for (const type of ['mouseleave', 'focusout']) list.addEventListener(type, later);
    observedList = list;
    return list.matches(':hover') || list.contains(document.activeElement);
  }
  return {
    isHeld,
    arrange(items, keyOf) {
      const all = new Map(items.map((item) => [keyOf(item), item]));
      const stood = isHeld() ? order.flatMap((key) => all.get(key) ?? []) : [];
      const arranged = [...new Set([...stood, ...items])];
      order = arranged.map(keyOf);
      return arranged;
    },
  };
}
