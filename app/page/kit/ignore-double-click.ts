// A press means what its user saw. Something else may stand there by the time of the second one:
//   ignoreDoubleClicks()     on every page: the next row of a list has come up, or a switch would turn back
//   ignoreSecondClick()      something covers the page now, or bares it again
//   enterOnceIn()            the same for a double press of Enter in a dialogue: those of the kit have it
// For what comes by itself there is `blind-press.ts`, and for Enter in the fields of a form `enter-to-send.ts`.
import { reachableFrames } from './reachable-frames.ts';

/** What acts at once. */
const CONTROL = 'button, a, summary, [type=checkbox]';
/** What would turn back, or close what it has just opened. */
const SWITCH = 'summary, [type=checkbox], [role=switch], [aria-pressed], [aria-expanded], [data-on]';
/** Closes a tab. The next one comes under the pointer, and whoever presses on and on means that, too. */
const CROSS = '.layer-tab button + button';

/**
 * Runs once for each page. The second click of a double click, and an Enter key that is still down, press only what the
 * first press did, if that still says the same, and no switch. So what one presses again and again, such as "+" or the way
 * to the next page, counts each time.
 */
export function ignoreDoubleClicks(): void {
  let first: { readonly pressed?: Element | null; readonly caption?: string | undefined } = {};
  const look = ({ target, type }: Event): typeof first => {
    const control = (target as Element).closest(CONTROL) ?? (target as Element).closest('label')?.control;
    // Text may be drawn anew between two clicks. Keys go to one field, and not to the next.
    const pressed = control ?? (type === 'keydown' ? (target as Element) : null);
    return { pressed, caption: control?.ariaLabel ?? control?.textContent.trim() };
  };
  const pressAgain = (event: Event) => {
    const { pressed, caption } = look(event);
    if (pressed === first.pressed && caption === first.caption && !pressed?.matches(SWITCH)) return;
    if ((event as UIEvent).detail > 2 && pressed?.matches(CROSS) && first.pressed?.matches(CROSS)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    // The first press found nothing, such as a button that rested: whoever presses on means what is there now.
    if (event.type === 'click' && !first.pressed) first = look(event);
  };
  const press = (event: MouseEvent) => {
    if (event.detail === 1) first = look(event);
    // A button that rests after its first click lets the second one through, and so do the words of a check box or of
    // what folds: that would select a word, and take the focus away.
    else if (first.pressed?.matches(CONTROL) && !(event.target as Element).closest('input, textarea, select')) {
      event.preventDefault();
    }
  };
  const key = (event: KeyboardEvent) => {
    if (event.key !== 'Enter') return;
    if (event.repeat) pressAgain(event);
    else first = look(event);
  };
  // The window hears of it before: a press that is dropped there is no first one.
  document.addEventListener('mousedown', press, true);
  window.addEventListener('click', (event) => event.detail > 1 && pressAgain(event), true);
  window.addEventListener('keydown', key, true);
  // What is pressed next, in a frame or in the window around it, is heard there alone.
  window.addEventListener('blur', () => (first = {}));
}

/** An Enter key that is still down presses nothing that has the focus now. Ends with the next key. */
function ignoreHeldEnter(view: Window, over: AbortController): void {
  const drop = (event: KeyboardEvent) => {
    if (event.key === 'Enter' && event.repeat) {
      event.preventDefault();
      event.stopImmediatePropagation();
    } else over.abort();
  };
  view.addEventListener('keydown', drop, { capture: true, signal: over.signal });
}

let dropping: AbortController | undefined;

/**
 * Called in the moment in which something covers the page, or bares it again: the rest of a double click that did it
 * neither presses nor selects what is under the pointer now, nor does a key that is held. Ends with the next press.
 */
export function ignoreSecondClick(): void {
  // Anyone who works by keyboard opens and closes hundreds of dialogues without any press.
  dropping?.abort();
  const over = new AbortController();
  dropping = over;
  const drop = (event: MouseEvent) => {
    if (event.detail > 1) {
      event.preventDefault();
      event.stopImmediatePropagation();
    } else if (event.type === 'mousedown') over.abort();
  };
  // A frame has its own clicks, and may lie under the pointer.
  for (const view of [window, ...reachableFrames()]) {
    // The window hears of it before the document does, which closes a dialogue at a click beside it.
    for (const type of ['mousedown', 'click'] as const) {
      view.addEventListener(type, drop, { capture: true, signal: over.signal });
    }
    ignoreHeldEnter(view, over);
  }
}

/** Anyone who presses Enter twice does it within this time, in milliseconds. */
const DOUBLE_ENTER = 400;

/**
 * Lets a double press of Enter count once. Gives what to call once the dialogue closes: from then on, a second Enter
 * would press the button that gets the focus back, or send the half-written words in the field that does.
 */
export function enterOnceIn(dialog: HTMLDialogElement, signal?: AbortSignal): () => void {
  let last: number | undefined;
  const note = ({ key, timeStamp }: KeyboardEvent) => {
    if (key === 'Enter' || key === ' ') last = timeStamp;
  };
  dialog.addEventListener('keydown', note, { capture: true, ...(signal && { signal }) });
  // An Enter after a press of the pointer is a first one again.
  dialog.addEventListener('pointerdown', () => (last = undefined), { capture: true, ...(signal && { signal }) });
  return () => {
    const first = last;
    if (first === undefined) return;
    const over = new AbortController();
    const drop = (event: KeyboardEvent) => {
      if (event.key === 'Enter' && (event.repeat || event.timeStamp - first < DOUBLE_ENTER)) {
        event.preventDefault();
        event.stopImmediatePropagation();
      } else over.abort();
    };
    window.addEventListener('keydown', drop, { capture: true, signal: over.signal });
    // Anyone who has gone on to something else means the next Enter for that.
    for (const type of ['pointerdown', 'input'] as const) {
      window.addEventListener(type, () => over.abort(), { capture: true, signal: over.signal });
    }
  };
}
