// The card at a name. Resting on the name opens it, a click pins it, and what isn't pinned closes when the pointer
// leaves both. One is open at a time.
//   const card = nameCard(name, ({ draw, signal, close }) => draw(html`…`));
//   html`<button class="who-is" @click=${card.pin} @pointerenter=${card.rest} @pointerleave=${card.leave}>${name}</button>`
import { render } from 'lit-html';
import { floatAt } from './floating.ts';
import { openHoverMenu } from './hover-menu.ts';

const HOVER_DELAY = 450;

export interface NameCard {
  /** Ends when the card closes. */
  readonly signal: AbortSignal;
  draw(content: unknown): void;
  close(): void;
}

/** Runs while the pointer rests on a name. A message that arrives meanwhile redraws the list, but leaves this alone. */
let resting: ReturnType<typeof setTimeout> | undefined;
/** Ends when the pointer leaves the name. */
let entered = new AbortController();
let open: { readonly anchor: HTMLElement; readonly element: HTMLElement; readonly close: () => void } | undefined;

/** Where the last card was opened: at a name, and in the lists around it, which are still there when that has gone. */
let placesOfLast: readonly HTMLElement[] = [];
export const placesOfLastCard = (): readonly HTMLElement[] => placesOfLast;

function placesAround(anchor: HTMLElement): HTMLElement[] {
  const list = anchor.parentElement?.closest<HTMLElement>('[tabindex]');
  return [anchor, ...(list ? placesAround(list) : [])];
}

export const closeNameCard = (): void => open?.close();

export function nameCard(label: string, fill: (card: NameCard) => unknown) {
  const leave = () => {
    clearTimeout(resting);
    entered.abort();
  };
  function openAt(anchor: HTMLElement, pinned: boolean): void {
    leave();
    if (open?.anchor !== anchor) show(anchor, label, fill, pinned);
    if (pinned && open) open.element.dataset.pinned = 'true';
  }
  return {
    leave,
    openAt,
    pin({ currentTarget }: Event): void {
      openAt(currentTarget as HTMLElement, true);
      open?.element.focus();
    },
    rest({ currentTarget }: Event): void {
      leave();
      entered = new AbortController();
      const anchor = currentTarget as HTMLElement;
      const showCard = () => {
        // What the user has opened stays open.
        if (!document.querySelector('.floating:popover-open:not(.tip)')) show(anchor, label, fill, false);
      };
      const moved = () => (resting = setTimeout(showCard, HOVER_DELAY));
      // A page that scrolls brings names under a pointer that nobody moves.
      anchor.addEventListener('pointermove', moved, { once: true, signal: entered.signal });
    },
  };
}

function show(anchor: HTMLElement, label: string, fill: (card: NameCard) => unknown, pinned: boolean): void {
  if (!anchor.isConnected) return;
  closeNameCard();
  // The name's own tooltip would lie over the card.
  document.querySelector('.tip')?.remove();
  const element = document.createElement('div');
  element.className = 'person-card';
  element.popover = 'auto';
  element.tabIndex = -1;
  element.role = 'dialog';
  element.ariaLabel = label;
  const closed = new AbortController();
  placesOfLast = placesAround(anchor);
  const [, list] = placesOfLast;
  const close = () => {
    if (open?.element === element) open = undefined;
    closed.abort();
    const focused = element.contains(document.activeElement);
    if (element.matches(':popover-open')) element.hidePopover();
    element.remove();
    // The name of somebody who was just blocked has left the page.
    if (focused) (anchor.isConnected ? anchor : list)?.focus();
  };
  open = { anchor, element, close };
  element.addEventListener('toggle', (event) => event.newState === 'closed' && close());
  // A press on the name is no press beside the card.
  if (anchor instanceof HTMLButtonElement) {
    anchor.popoverTargetElement = element;
    anchor.popoverTargetAction = 'show';
  }
  void fill({ signal: closed.signal, close, draw: (content) => render(content, element) });
  floatAt(element, anchor);
  openHoverMenu(anchor, element, pinned);
}
