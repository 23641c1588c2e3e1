// A roving focus (tabindex): a long list or a tool bar is one stop for Tab; inside, the arrows lead on. Markup says
// which way:
//   data-stop="row"    ← → along its controls, Home and End to the outer ones
//   data-stop="list"   ↑ ↓ Home End from line to line, ← → to the buttons of one
// Anyone who comes back finds the control that had the focus, or the one that is current.
import { rowInGap } from './long-list.ts';

const CONTROLS = 'button, a[href], select, input, textarea';
const CURRENT = '[aria-current="true"], .active > [aria-pressed="true"]';
const LINES = 'li, header';

const usable = (element: HTMLElement) =>
  element.tabIndex >= 0 && !element.matches(':disabled') && element.checkVisibility({ visibilityProperty: true });
const controlsIn = (place: Element) => [...place.querySelectorAll<HTMLElement>(CONTROLS)];
const stopOf = (target: EventTarget | null) => (target as Element | null)?.closest?.<HTMLElement>('[data-stop]');

export function rovingFocus(): void {
  const lastFocused = new WeakMap<Element, HTMLElement>();
  let tabbing = false;

  document.addEventListener('keydown', (event) => {
    tabbing = event.key === 'Tab';
    const stop = stopOf(event.target);
    if (!stop || event.defaultPrevented || event.ctrlKey || event.altKey || event.metaKey) return;
    if (tabbing) return passBy(stop);
    const next = event.shiftKey ? undefined : nextTo(event.target as HTMLElement, stop, event.key);
    if (!next) return;
    event.preventDefault();
    next.focus();
  });
  document.addEventListener('pointerdown', () => (tabbing = false), true);

  document.addEventListener('focusin', ({ target, relatedTarget }) => {
    const stop = stopOf(target);
    if (!stop) return;
    const entered = tabbing && stopOf(relatedTarget) !== stop;
    const candidates = [lastFocused.get(stop), stop.querySelector<HTMLElement>(CURRENT)];
    const there = entered
      ? candidates.find((element) => element && stop.contains(element) && usable(element))
      : undefined;
    lastFocused.set(stop, there ?? (target as HTMLElement));
    there?.focus();
  });
}

/** The browser stops also at a place that scrolls, once there is nothing in it to go to. */
function scrollersAt(stop: HTMLElement): HTMLElement[] {
  const places = [...stop.querySelectorAll<HTMLElement>('[role="group"]')];
  for (let at: HTMLElement | null = stop; at; at = at.parentElement) places.push(at);
  return places.filter((place) => {
    const { overflowX, overflowY } = getComputedStyle(place);
    return [overflowX, overflowY].some((overflow) => overflow === 'auto' || overflow === 'scroll');
  });
}

/** Leads a press of Tab past the list: for this one press, the browser sees nothing else in there to go to. */
function passBy(stop: HTMLElement): void {
  const others = [...controlsIn(stop), ...scrollersAt(stop)].filter((element) => !element.hasAttribute('tabindex'));
  for (const element of others) element.tabIndex = -1;
  const arrived = new AbortController();
  const restore = () => {
    if (arrived.signal.aborted) return;
    arrived.abort();
    for (const element of others) element.removeAttribute('tabindex');
  };
  document.addEventListener('focusin', restore, { capture: true, signal: arrived.signal });
  // Where the page has nothing else to go to, no event tells of it.
  setTimeout(restore);
}

function nextTo(from: HTMLElement, stop: HTMLElement, key: string): HTMLElement | undefined {
  const isList = stop.dataset.stop === 'list';
  const line = isList ? (from.closest<HTMLElement>(LINES) ?? stop) : stop;
  const step = { ArrowLeft: -1, ArrowRight: 1 }[key];
  if (step) {
    const controls = controlsIn(line).filter(usable);
    // At the end the focus stays: a selector would take the key for a choice.
    return controls[controls.indexOf(from) + step] ?? from;
  }
  if (!isList) return { Home: controlsIn(stop).find(usable), End: controlsIn(stop).findLast(usable) }[key];
  const isBack = key === 'ArrowUp' || key === 'End';
  const linesNow = () => {
    const lines = [...stop.querySelectorAll(LINES)];
    return isBack ? lines.reverse() : lines;
  };
  let lines = linesNow();
  const next = lines.indexOf(line) + 1;
  for (let at = { Home: 0, End: 0, ArrowDown: next, ArrowUp: next }[key] ?? lines.length; at < lines.length; at++) {
    const other = rowInGap(lines[at] as Element, isBack);
    if (other) {
      lines = linesNow();
      at = lines.indexOf(other);
    }
    const first = controlsIn(lines[at] as Element).find(usable);
    if (first) return first;
  }
  return undefined;
}
