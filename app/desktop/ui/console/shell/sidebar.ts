// How wide the side bar is: its edge can be pulled, or moved by the arrow keys.

import { pageZoom, windowSize } from '../../../../page/kit/lengths.ts';
import { readLocal, storeLocal } from '../../../../page/kit/local-storage.ts';

const KEY = 'tivora-control-sidebar-width';
const [LEAST, USUAL, MOST] = [170, 208, 360];
/** The width in pixels that the page beside the side bar needs. */
const PAGE_WIDTH = 380;
const [STEP, LEAP] = [12, 32];
/** In a window of this width or less there are tabs in place of the side bar. */
const TABS_BELOW = 720;

const most = () => Math.max(LEAST, Math.min(MOST, Math.floor(windowSize().width - PAGE_WIDTH)));

function remembered(): number {
  const width = Number(readLocal(KEY) ?? Number.NaN);
  return width >= LEAST && width <= MOST ? width : USUAL;
}

export interface Sidebar {
  /** The width in pixels at which the side bar is shown. */
  width(): number;
}

function handleFor(bar: HTMLElement): HTMLElement {
  const handle = document.createElement('div');
  handle.className = 'grip';
  handle.tabIndex = 0;
  handle.role = 'separator';
  handle.ariaOrientation = 'vertical';
  handle.ariaLabel = 'Breite der Control-Room-Seitenleiste ändern';
  handle.title = 'Ziehen oder Pfeiltasten: Seitenleiste verbreitern/verkleinern · Pos1: Standard';
  handle.setAttribute('aria-controls', 'admin-navigation');
  bar.append(handle);
  return handle;
}

/** Lets the side bar be pulled. Gives nothing where there is none, or where it has its handle already. */
export function sidebar(): Sidebar | undefined {
  const bar = document.querySelector<HTMLElement>('.console .side');
  if (!bar || bar.querySelector('.grip')) return undefined;
  const handle = handleFor(bar);
  /** The width that the reader chose: where a narrow window has no room for it, it comes back with a wider one. */
  let chosenWidth = remembered();
  let drag: { readonly pointer: number; readonly from: number; readonly width: number } | undefined;

  const within = (width: number) => Math.min(most(), Math.max(LEAST, Math.round(width)));
  function show(): void {
    const width = within(chosenWidth);
    document.documentElement.style.setProperty('--admin-side-width', `${width}px`);
    handle.ariaValueNow = String(width);
    handle.ariaValueMin = String(LEAST);
    handle.ariaValueMax = String(most());
    handle.ariaValueText = `${width} Pixel`;
  }
  function choose(width: number, store = true): void {
    chosenWidth = within(width);
    show();
    if (store) storeLocal(KEY, String(chosenWidth));
  }
  function drop(): void {
    if (!drag) return;
    drag = undefined;
    delete bar?.dataset.resizing;
    choose(chosenWidth);
  }

  handle.addEventListener('pointerdown', ({ button, pointerId, clientX }) => {
    if (button !== 0 || drag || windowSize().width <= TABS_BELOW) return;
    handle.setPointerCapture(pointerId);
    drag = { pointer: pointerId, from: clientX, width: within(chosenWidth) };
    bar.dataset.resizing = 'true';
  });
  handle.addEventListener('pointermove', ({ pointerId, clientX }) => {
    if (drag?.pointer === pointerId) choose(drag.width + (clientX - drag.from) / pageZoom(), false);
  });
  for (const end of ['pointerup', 'pointercancel', 'lostpointercapture']) handle.addEventListener(end, drop);
  handle.addEventListener('dblclick', () => choose(USUAL));
  handle.addEventListener('keydown', (event) => {
    const step = event.shiftKey ? LEAP : STEP;
    const width = within(chosenWidth);
    const next = { ArrowRight: width + step, ArrowLeft: width - step, Home: USUAL, End: most() }[event.key];
    if (next === undefined) return;
    event.preventDefault();
    choose(next);
  });
  window.addEventListener('resize', () => {
    drop();
    show();
  });
  show();
  return { width: () => within(chosenWidth) };
}
