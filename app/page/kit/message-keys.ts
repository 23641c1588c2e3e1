// The keyboard in a list of messages. Other lists lead from control to control (`roving-focus.ts`); most messages have
// none, and all want to be read: here each is a stop itself.
//   ↑ ↓ Home End   from message to message     ← →   to the names, links and buttons of one, and back to it
// Tab goes past all of them. A press that isn't needed scrolls, as everywhere.

const CONTROLS = 'a[href], button';

/** Runs after drawing: what can be pressed in a message is reached from it, not by Tab. */
export function leaveToArrows(list: Element): void {
  for (const control of list.querySelectorAll<HTMLElement>(`:is(${CONTROLS}):not([tabindex])`)) control.tabIndex = -1;
}

/** For the list's `keydown` event. */
export function moveInside(event: KeyboardEvent): void {
  const list = event.currentTarget as HTMLElement;
  if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
  const next = /^Arrow(Left|Right)$/.test(event.key) ? besides(event.key) : messageFor(list, event.key);
  if (!next) return;
  event.preventDefault();
  next.focus();
}

function besides(key: string): HTMLElement | undefined {
  const active = document.activeElement;
  const message = active?.closest<HTMLElement>('li[tabindex]');
  if (!message) return undefined;
  const stops = [message, ...message.querySelectorAll<HTMLElement>(CONTROLS)];
  const step = key === 'ArrowRight' ? 1 : -1;
  return stops.at((stops.indexOf(active as HTMLElement) + step) % stops.length);
}

function messageFor(list: HTMLElement, key: string): HTMLElement | undefined {
  const messages = [...list.querySelectorAll<HTMLElement>('li[tabindex]')];
  if (key === 'Home') return messages[0];
  if (key === 'End') return messages.at(-1);
  const step = { ArrowUp: -1, ArrowDown: 1 }[key];
  if (!step) return undefined;

  const view = list.getBoundingClientRect();
  const inView = (message: Element) => {
    const { top, bottom } = message.getBoundingClientRect();
    return bottom > view.top + 1 && top < view.bottom - 1;
  };
  const current = document.activeElement?.closest<HTMLElement>('li[tabindex]');
  // Anyone who has scrolled on begins where they are.
  if (!current || !inView(current)) return messages.findLast(inView);
  const { top, bottom } = current.getBoundingClientRect();
  // The rest of a long message is read first.
  if (step < 0 ? top < view.top - 1 : bottom > view.bottom + 1) return undefined;
  return messages[messages.indexOf(current) + step];
}
