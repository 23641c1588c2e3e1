// A long list is one stop for Tab; inside, the keyboard moves as the pointer would:
//   ↑ ↓ Home End   from entry to entry     ← →   to the names, links and buttons of one, and back to it
// A press that the list doesn't need scrolls it, as everywhere.

const CONTROLS = 'a[href], button, input';

/** After drawing: what can be pressed in an entry is reached from it, not by Tab. */
export function leaveToArrows(list: Element): void {
  for (const control of list.querySelectorAll<HTMLElement>(`:is(${CONTROLS}):not([tabindex])`)) control.tabIndex = -1;
}

/** For the list's `keydown` event. Its entries are focusable list items. */
export function moveInside(event: KeyboardEvent): void {
  const list = event.currentTarget as HTMLElement;
  if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
  const next = /^Arrow(Left|Right)$/.test(event.key) ? besides(event.key) : entryFor(list, event.key);
  if (!next) return;
  event.preventDefault();
  next.focus();
}

function besides(key: string): HTMLElement | undefined {
  const active = document.activeElement;
  const entry = active?.closest<HTMLElement>('li[tabindex]');
  if (!entry) return undefined;
  const stops = [entry, ...entry.querySelectorAll<HTMLElement>(CONTROLS)];
  const step = key === 'ArrowRight' ? 1 : -1;
  return stops.at((stops.indexOf(active as HTMLElement) + step) % stops.length);
}

function entryFor(list: HTMLElement, key: string): HTMLElement | undefined {
  const entries = [...list.querySelectorAll<HTMLElement>('li[tabindex]')];
  if (key === 'Home') return entries[0];
  if (key === 'End') return entries.at(-1);
  const step = { ArrowUp: -1, ArrowDown: 1 }[key];
  if (!step) return undefined;

  const view = list.getBoundingClientRect();
  const inView = (entry: Element) => {
    const { top, bottom } = entry.getBoundingClientRect();
    return bottom > view.top + 1 && top < view.bottom - 1;
  };
  const current = document.activeElement?.closest<HTMLElement>('li[tabindex]');
  // Who has scrolled on begins where they are.
  if (!current || !inView(current)) return entries.findLast(inView);
  const { top, bottom } = current.getBoundingClientRect();
  // The rest of a long one is read first.
  if (step < 0 ? top < view.top - 1 : bottom > view.bottom + 1) return undefined;
  return entries[entries.indexOf(current) + step];
}
