// How much of the middle the first of two panes gets: a share that the user drags, kept with the profile.
import { html, type TemplateResult } from 'lit-html';
import { boxOf, pointerAt, windowSize } from '../../../page/kit/lengths.ts';
import { t } from '../../../page/texts.ts';
import type { Preferences } from '../ground/preferences.ts';

const PREFERENCE = 'chat-split';
const HALF = 0.5;
const STEP = 0.025;
const DIVIDER = 10;
const LEAST = { side: 260, stacked: 140 };
const NARROW = 900;

export interface Bounds {
  readonly least: number;
  readonly most: number;
}

/** Both panes keep a usable size, as long as there is room for two. */
export function splitBounds(length: number, stacked: boolean): Bounds {
  const free = Math.max(1, length - DIVIDER);
  const least = Math.min(HALF, Math.max(0.1, (stacked ? LEAST.stacked : LEAST.side) / free));
  return { least, most: 1 - least };
}

export interface ChatSplit {
  ratio(): number;
  reset(): void;
  /** Fits the share into the dock of this moment. */
  apply(): void;
  divider(shown: boolean): TemplateResult;
}

export function createChatSplit(preferences: Preferences): ChatSplit {
  /** What the user chose. A small window only lends it other bounds. */
  let chosenShare = Number(preferences.getItem(PREFERENCE)) || HALF;
  let share = chosenShare;

  const dock = () => document.getElementById('chat-workspace');
  const isStacked = () => windowSize().width < NARROW && !dock()?.classList.contains('beside-site');

  function apply(value: number, store: boolean): void {
    const element = dock();
    const box = element && boxOf(element);
    // A dock that isn't shown has no size to fit into.
    if (!element || !box?.width) return;
    const stacked = isStacked();
    const { least, most } = splitBounds(stacked ? box.height : box.width, stacked);
    share = Math.min(most, Math.max(least, value));
    element.style.setProperty('--chat-share', String(share));
    const handle = document.getElementById('chat-divider');
    if (handle) {
      const percent = (fraction: number) => String(Math.round(fraction * 100));
      handle.ariaOrientation = stacked ? 'horizontal' : 'vertical';
      handle.ariaValueMin = percent(least);
      handle.ariaValueMax = percent(most);
      handle.ariaValueNow = percent(share);
      handle.ariaValueText = t('{percent} Prozent für die erste Ansicht', { percent: percent(share) });
    }
    window.dispatchEvent(new Event('tivora-workspace-resize'));
    if (!store) return;
    chosenShare = share;
    // The layout is right already; the next change tries again.
    void preferences.setItem(PREFERENCE, share).catch(() => {});
  }

  const press = (event: PointerEvent) => {
    if (event.button !== 0) return;
    event.preventDefault();
    const handle = event.currentTarget as HTMLElement;
    handle.focus();
    handle.setPointerCapture(event.pointerId);
    handle.classList.add('dragging');
    handle.dataset.siteBrowserOverlay = '';
  };
  const move = (event: PointerEvent) => {
    const handle = event.currentTarget as HTMLElement;
    const element = dock();
    if (!element || !handle.hasPointerCapture(event.pointerId)) return;
    const box = boxOf(element);
    const { x, y } = pointerAt(event);
    apply(isStacked() ? (y - box.top) / (box.height - DIVIDER) : (x - box.left) / (box.width - DIVIDER), false);
  };
  const end = (event: PointerEvent) => {
    const handle = event.currentTarget as HTMLElement;
    handle.classList.remove('dragging');
    delete handle.dataset.siteBrowserOverlay;
    apply(share, true);
  };
  const key = (event: KeyboardEvent) => {
    const values: Readonly<Record<string, number>> = {
      ArrowLeft: share - STEP,
      ArrowUp: share - STEP,
      ArrowRight: share + STEP,
      ArrowDown: share + STEP,
      Home: 0,
      End: 1,
      Enter: HALF,
    };
    const value = values[event.key];
    if (value === undefined) return;
    event.preventDefault();
    apply(value, true);
  };

  return {
    ratio: () => share,
    reset: () => apply(HALF, true),
    apply: () => apply(chosenShare, false),
    divider: (shown) => html`<div id="chat-divider" class="divider" role="separator" tabindex="0" ?hidden=${!shown}
      aria-label=${t('Breite von Webseiten- und persönlichem Chat')} aria-valuenow="50"
      @pointerdown=${press} @pointermove=${move} @lostpointercapture=${end} @dblclick=${() => apply(HALF, true)}
      @keydown=${key}></div>`,
  };
}
