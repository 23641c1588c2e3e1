// One short message for the whole window, above every dialogue and never over a composer. The page's markup has its
// element.
//   toast(text)
//   toast(text, { tone: 'bad' })                         something went wrong; stays longer
//   toast(text, { longer: true })                        so does this
//   toast(text, { action: { label: t('Rückgängig'), run } })
//   toast(text, { action: { label, run, from } })        the keyboard is led to the button, and back to the first of
//                                                        these places that is still there
//   toast(text, { until: signal })                       goes at once when what it says is over
//   toast(text, { longer: true, until: signal })         and not before
import { html, nothing, render } from 'lit-html';
import { type CursorWish, keepCursor, wishForCursor } from './cursor.ts';
import { icon } from './icon.ts';
import { isPointing, wayBack } from './keep-focus.ts';
import { boxOf, windowSize } from './lengths.ts';
import { returnSilently } from './silent-return.ts';

export interface ToastOptions {
  readonly tone?: 'bad';
  readonly longer?: true;
  readonly until?: AbortSignal;
  readonly action?: { readonly label: string; readonly from?: readonly HTMLElement[]; run(): unknown };
}

const SHOWN = 3500;
const SHOWN_LONGER = 8000;
/**
 * Screen readers speak only what comes into an element that they know already, so a text waits for as many
 * milliseconds.
 */
const KNOWN = 100;
const MARGIN = 24;
const GAP = 8;

let timer: ReturnType<typeof setTimeout> | undefined;
let newest = '';
/** Leads the keyboard from the message's button to where its user was. */
let leadBack: (() => void) | undefined;

export function toast(text: string, { tone, longer, until, action }: ToastOptions = {}): void {
  const element = document.getElementById('toast');
  if (!element) return;
  const back = element.contains(document.activeElement) ? leadBack : undefined;
  leadBack = undefined;
  back?.();
  const isOpenHere = element.matches(':popover-open') && element.parentElement === frontmost();
  if (!isOpenHere) render(nothing, element);
  raise(element);
  clearTimeout(timer);
  newest = text;
  const wish = action?.from && !isPointing() ? wishForCursor() : undefined;
  until?.addEventListener('abort', () => newest === text && element.matches(':popover-open') && lower(element), {
    once: true,
  });
  const hide = () => {
    // Anyone who is about to press its button has all the time in the world.
    if (action && element.matches(':hover, :focus-within')) timer = setTimeout(hide, SHOWN);
    else lower(element);
  };
  const act = async () => {
    const [again, wish] = [leadBack, wishForCursor()];
    lower(element);
    await action?.run();
    // By now the place may be there again that had gone.
    if (again && wish.stands()) again();
  };
  timer = setTimeout(
    () => {
      const button =
        action &&
        html`<button type="button" class="btn small" @mousedown=${keepCursor} @click=${act}>${action.label}</button>`;
      render(html`${tone ? icon('alert') : nothing}<span>${text}</span>${button ?? nothing}`, element);
      element.classList.toggle('err', tone === 'bad');
      place(element);
      if (wish && action?.from) lead(element, wish, action.from);
      if (!(longer && until)) timer = setTimeout(hide, tone || longer || action ? SHOWN_LONGER : SHOWN);
    },
    isOpenHere ? 0 : KNOWN,
  );
}

function lower(element: HTMLElement): void {
  clearTimeout(timer);
  const back = element.contains(document.activeElement) ? leadBack : undefined;
  element.hidePopover();
  document.body.append(element);
  back?.();
}

/**
 * Leads the keyboard to the message's button: by Tab, nobody would get there in time. From there, each way out leads
 * back.
 */
function lead(element: HTMLElement, wish: CursorWish, from: readonly HTMLElement[]): void {
  const toNeighbour = wayBack(element);
  const button = element.querySelector('button');
  if (!button) return;
  wish.give(button);
  button.addEventListener('keydown', (event) => {
    if (event.key !== 'Tab' && event.key !== 'Escape') return;
    event.preventDefault();
    event.stopPropagation();
    lower(element);
  });
  leadBack = () => {
    from.find((way) => way.isConnected && way.checkVisibility())?.focus();
    toNeighbour();
  };
}

/** The dialogue in front, or the page: what lies behind it can neither be pressed nor heard. */
export const frontmost = (): Element => [...document.querySelectorAll('dialog:modal')].at(-1) ?? document.body;

/** Puts the message at the lower edge; where somebody writes there, above their words. */
function place(element: HTMLElement): void {
  element.style.bottom = `${MARGIN}px`;
  const { left, right, top, bottom } = boxOf(element);
  const covered = [...document.querySelectorAll('.composer')]
    .map(boxOf)
    .filter((box) => box.width && box.left < right && box.right > left && box.top < bottom && box.bottom > top);
  const free = Math.min(...covered.map((box) => box.top));
  if (covered.length) element.style.bottom = `${windowSize().height - free + GAP}px`;
}

/** What lies behind an open dialogue is silent for screen readers: the message stands in it, and outlives it. */
function raise(element: HTMLElement): void {
  const container = frontmost();
  if (element.parentElement !== container) container.append(element);
  element.hidePopover();
  element.showPopover();
  if (container === document.body) return;
  const outlive = () => {
    if (!container.contains(element)) return;
    returnSilently(element);
    raise(element);
  };
  container.addEventListener('close', outlive, { once: true });
}
