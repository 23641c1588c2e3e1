// Marks what a tour explains, joins its card to it by a line, and keeps both there through every move of the window.
import { html, render } from 'lit-html';
import { type Box, boxOf, type Size, windowSize } from '../../../page/kit/lengths.ts';
import { cardHeight, cardWidth, fitsBeside, LEAST_HEIGHT, lineBetween, placeCard, roomUpright } from './card-place.ts';

const EDGE = 6;
const RING = 3;
/** What may be scrolled so that the card has room. */
const SCROLLERS = '#rooms, .sidebar, #sl-content, .dashboard .numbers';

/** The first element that can be seen, by the order of the selectors. */
function findTarget(targets: readonly string[]): HTMLElement | undefined {
  for (const selector of targets) {
    for (const element of document.querySelectorAll<HTMLElement>(selector)) {
      if (!element.checkVisibility({ visibilityProperty: true })) continue;
      const { width, height } = boxOf(element);
      if (width > 1 && height > 1) return element;
    }
  }
  return undefined;
}

/** The part of an element that neither the window nor anything around it cuts off. */
export function visibleBounds(element: Element, window: Size): Box | undefined {
  let { left, top, right, bottom } = boxOf(element);
  const cut = (box: Box, across: boolean, upright: boolean) => {
    if (across) [left, right] = [Math.max(left, box.left), Math.min(right, box.right)];
    if (upright) [top, bottom] = [Math.max(top, box.top), Math.min(bottom, box.bottom)];
  };
  cut({ left: EDGE, top: EDGE, right: window.width - EDGE, bottom: window.height - EDGE }, true, true);
  for (let at = element.parentElement; at && at !== document.body; at = at.parentElement) {
    const { overflowX, overflowY } = getComputedStyle(at);
    if (overflowX !== 'visible' || overflowY !== 'visible')
      cut(boxOf(at), overflowX !== 'visible', overflowY !== 'visible');
  }
  return left < right && top < bottom ? { left, top, right, bottom } : undefined;
}

/** If the card fits nowhere, what lies around the target is scrolled by as much as is missing. */
function makeRoom(target: Element, bounds: Box, window: Size): Box {
  const { below, above } = roomUpright(bounds, window);
  const scroller = target.closest(SCROLLERS);
  if (Math.max(below, above) >= LEAST_HEIGHT || !scroller || scroller.scrollHeight <= scroller.clientHeight)
    return bounds;
  const before = scroller.scrollTop;
  scroller.scrollTop += below >= above ? LEAST_HEIGHT - below + 10 : above - LEAST_HEIGHT - 10;
  return (scroller.scrollTop !== before && visibleBounds(target, window)) || bounds;
}

export interface Spotlight {
  /** Marks the next feature, or none. Tells whether it can be seen. */
  turnTo(targets: readonly string[]): boolean;
}

export function openSpotlight(card: HTMLElement, changed: (found: boolean) => void, signal: AbortSignal): Spotlight {
  const overlay = document.createElement('div');
  overlay.className = 'contents';
  overlay.ariaHidden = 'true';
  document.body.append(overlay);
  let targets: readonly string[] = [];
  let target: HTMLElement | undefined;
  let drawnKey = '';
  let frame = 0;

  function place(window: Size): void {
    let bounds = target && visibleBounds(target, window);
    const width = cardWidth(bounds, window);
    if (target && bounds && !fitsBeside(bounds, width, window)) bounds = makeRoom(target, bounds, window);
    const { style } = card;
    style.width = `${width}px`;
    style.maxHeight = `${cardHeight(bounds, width, window)}px`;
    const size = { width, height: card.offsetHeight };
    const { side, left, top } = placeCard(bounds, size, window);
    style.left = `${left}px`;
    style.top = `${top}px`;
    card.dataset.placement = side;
    if (!bounds) return void render('', overlay);
    const [from, to] = lineBetween(bounds, { left, top, right: left + width, bottom: top + size.height }, side);
    render(
      html`<div class="tour-ring"></div>
        <svg class="tour-line"><path d="M${from.x} ${from.y}L${to.x} ${to.y}"></path><circle cx=${to.x} cy=${to.y} r="5"></circle></svg>`,
      overlay,
    );
    const ring = (overlay.firstElementChild as HTMLElement).style;
    ring.left = `${bounds.left - RING}px`;
    ring.top = `${bounds.top - RING}px`;
    ring.width = `${bounds.right - bounds.left + 2 * RING}px`;
    ring.height = `${bounds.bottom - bounds.top + 2 * RING}px`;
  }

  /** While nothing moves, this only reads what is known already: nothing is laid out or drawn for it. */
  function look(): void {
    frame = requestAnimationFrame(look);
    const before = target;
    target = findTarget(targets);
    const window = windowSize();
    const bounds = target && visibleBounds(target, window);
    const now = JSON.stringify([bounds, window, card.offsetHeight]);
    if (now === drawnKey && target === before) return;
    if (Boolean(target) !== Boolean(before)) changed(target !== undefined);
    place(window);
    drawnKey = now;
  }
  signal.addEventListener('abort', () => {
    cancelAnimationFrame(frame);
    overlay.remove();
  });

  return {
    turnTo(next) {
      targets = next;
      target = findTarget(targets);
      target?.scrollIntoView({ block: 'nearest', inline: 'nearest', behavior: 'instant' });
      drawnKey = '';
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(look);
      return target !== undefined;
    },
  };
}
