// Every part of the console explains itself, to the pointer that rests on it and to the focus. Anyone who knows it all
// turns that off, and it stays off.
import { html, type TemplateResult } from 'lit-html';
import { icon } from '../../../../page/kit/icon.ts';
import { readLocal, storeLocal } from '../../../../page/kit/local-storage.ts';
import { explanationOf } from './explanation.ts';

const KEY = 'tivora-admin-help-v1';
const HOVER_DELAY = 240;
const LOOK = 250;
const GAP = 8;
const FIELDS = 'input, select, textarea';

let isOn = readLocal(KEY) !== 'off';
/** The explanation's element. It is put into a landmark, where screen readers find it. */
const tip = document.createElement('div');
tip.id = 'admin-help-tip';
tip.role = 'tooltip';
tip.popover = 'manual';

let shownFor: Element | undefined;
/**
 * The element that was pressed last isn't explained: its reader knows it, and the explanation would cover what came of
 * it.
 */
let pressedElement: Element | undefined;
/** Where the pointer was when it pressed. What comes under a pointer that still rests there has moved by itself. */
let pressedAt: readonly [x: number, y: number] | undefined;
/** Where the explained element was when its explanation came. */
let shownAt: DOMRect | undefined;
let timer: ReturnType<typeof setTimeout> | undefined;
/** Looks whether the explained element has left the page: no event tells it. */
let watch: ReturnType<typeof setInterval> | undefined;

function hasMoved(): boolean {
  const now = shownFor?.getBoundingClientRect();
  return now?.top !== shownAt?.top || now?.left !== shownAt?.left;
}

export function hide(): void {
  clearTimeout(timer);
  clearInterval(watch);
  if (shownFor?.getAttribute('aria-describedby') === tip.id) shownFor.removeAttribute('aria-describedby');
  shownFor = undefined;
  if (tip.matches(':popover-open')) tip.hidePopover();
}

function place(element: Element): void {
  const box = element.getBoundingClientRect();
  shownAt = box;
  const list = element.closest('[data-tips="beside"]')?.getBoundingClientRect();
  // The explanation stands beside a list, which stays readable, and below everything else.
  const [left, top] = list && list.height > list.width ? [list.right, box.top] : [box.left, box.bottom + GAP];
  // Measured at the left edge: at its last place, a narrower window may leave it no room.
  tip.style.left = '0';
  const { width, height } = tip.getBoundingClientRect();
  const { clientWidth } = document.documentElement;
  // The page may be drawn larger than it is measured.
  const zoom = tip.offsetWidth ? width / tip.offsetWidth : 1;
  tip.style.left = `${Math.max(GAP, Math.min(left, clientWidth - width - GAP)) / zoom}px`;
  tip.style.top = `${Math.max(GAP, Math.min(top, window.innerHeight - height - GAP)) / zoom}px`;
}

function show(target: EventTarget | null): void {
  const explanation = isOn && target instanceof Element ? explanationOf(target) : undefined;
  if (!explanation || explanation.element === shownFor || explanation.element === pressedElement) return;
  hide();
  const { element } = explanation;
  shownFor = element;
  timer = setTimeout(() => {
    if (!isOn || !element.isConnected) return;
    if (!tip.isConnected) (document.querySelector('.foot') ?? document.body).append(tip);
    tip.replaceChildren(
      ...explanation
        .text()
        .split('\n')
        .map((line) => {
          const part = document.createElement('p');
          part.textContent = line;
          return part;
        }),
    );
    tip.showPopover();
    // An element with a description of its own keeps it.
    if (!element.hasAttribute('aria-describedby')) element.setAttribute('aria-describedby', tip.id);
    place(element);
    watch = setInterval(() => element.isConnected || hide(), LOOK);
  }, HOVER_DELAY);
}

/** Whether this element is being explained: a second tip would lie over the first. */
export const isExplained = (element: Element): boolean => isOn && explanationOf(element) !== undefined;

/**
 * Explains whatever the pointer or the focus reaches. Its listeners come before the kit's tooltips, which take away
 * titles.
 */
export function explainAll(): void {
  const first = { capture: true, passive: true };
  document.addEventListener(
    'pointerover',
    ({ target, pointerType, clientX: x, clientY: y }) => {
      if (pointerType === 'touch' || (pressedAt?.[0] === x && pressedAt[1] === y)) return;
      pressedAt = undefined;
      show(target);
    },
    first,
  );
  document.addEventListener('pointerout', ({ target, relatedTarget }) => {
    if (shownFor?.contains(target as Node) && !shownFor.contains(relatedTarget as Node | null)) hide();
  });
  // A button that rests while it works loses the pointer without any movement: only a real one forgets what was
  // pressed.
  document.addEventListener(
    'pointermove',
    ({ target }) => {
      if (!pressedElement?.contains(target as Node)) pressedElement = undefined;
    },
    first,
  );
  // Anyone who comes to a field by Tab looks around, and is told about it. All others want to write, and to see the
  // fields below.
  let byTab = false;
  const press = () => {
    pressedElement = shownFor ?? pressedElement;
    hide();
  };
  document.addEventListener(
    'pointerdown',
    ({ clientX, clientY }) => {
      byTab = false;
      pressedAt = [clientX, clientY];
      press();
    },
    first,
  );
  document.addEventListener('focusin', ({ target }) => {
    const element = target as Element;
    if (element.matches(':focus-visible') && (byTab || !element.matches(FIELDS))) show(element);
  });
  document.addEventListener('focusout', hide);
  document.addEventListener('input', hide);
  document.addEventListener(
    'keydown',
    ({ key }) => {
      byTab = key === 'Tab';
      if (key === 'Escape') hide();
      else if (key === 'Enter' || key === ' ') press();
    },
    first,
  );
  // Scrolling hides the explanation only if its element has moved: a focus that moves on scrolls the page itself, and a
  // busy machine tells of that late, when the explanation stands in its right place already.
  document.addEventListener('scroll', () => tip.matches(':popover-open') && hasMoved() && hide(), first);
  window.addEventListener('blur', hide);
}

export function helpSwitch(redraw: () => void): TemplateResult {
  const flip = () => {
    isOn = !isOn;
    hide();
    storeLocal(KEY, isOn ? 'on' : 'off');
    redraw();
  };
  return html`<button type="button" id="admin-help-toggle" class="btn quiet" aria-pressed=${isOn} @click=${flip}>${icon('help', 's')}<span>Erklärungen: ${isOn ? 'An' : 'Aus'}</span></button>`;
}
