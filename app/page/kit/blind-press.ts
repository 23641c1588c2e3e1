// News come every few seconds, and may move rows just before somebody presses: then the press would hit another person
// than the one who stood there. Nobody sees so quickly what has come under their pointer, so it doesn't count.
//   const guard = guardPresses()
//   guard(() => draw(news))
import { reachableFrames } from './reachable-frames.ts';

/** What somebody sees later than that, they didn't mean; in milliseconds. */
const REACTION = 400;
/** A hand that presses trembles by so many pixels. */
const TREMBLING = 8;
const PRESSED = 'button, a, input, select, textarea, summary, label';

type Point = Pick<MouseEvent, 'clientX' | 'clientY'>;

/** Frames keep the pointer's way in them to themselves: the page hears only that it enters. */
function followPointer(moved: (to: Point) => void, signal?: AbortSignal): void {
  const options = signal ? { signal } : {};
  const followed = new WeakSet<Document>();
  function enter({ target }: Event): void {
    if (!(target instanceof HTMLIFrameElement)) return;
    const frame = reachableFrames().find(({ frameElement }) => frameElement === target);
    if (!frame || followed.has(frame.document)) return;
    followed.add(frame.document);
    const inPage = ({ clientX, clientY }: Point) => {
      const { left, top, width } = target.getBoundingClientRect();
      const scale = width / frame.innerWidth;
      moved({ clientX: left + clientX * scale, clientY: top + clientY * scale });
    };
    frame.document.addEventListener('pointermove', inPage, options);
  }
  window.addEventListener('pointermove', moved, options);
  window.addEventListener('pointerover', enter, options);
}

export function guardPresses(signal?: AbortSignal): (draw: () => void) => void {
  let pointer: Point | undefined;
  // Also while a dialogue covers the rows: once it closes, the pointer is where it was.
  followPointer((to) => (pointer = to), signal);
  const target = () => pointer && document.elementFromPoint(pointer.clientX, pointer.clientY)?.closest(PRESSED);

  function drop({ clientX, clientY }: Point): void {
    const over = new AbortController();
    let isPressed = false;
    const ignore = (event: MouseEvent) => {
      // Keys and scripts press what they mean.
      if (event.detail === 0) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      isPressed = event.type === 'mousedown';
      if (!isPressed) over.abort();
    };
    const follow = (event: MouseEvent) => {
      const distance = Math.hypot(event.clientX - clientX, event.clientY - clientY);
      if (distance > TREMBLING && !isPressed) over.abort();
    };
    for (const type of ['mousedown', 'click'] as const) {
      window.addEventListener(type, ignore, { capture: true, signal: over.signal });
    }
    window.addEventListener('pointermove', follow, { signal: over.signal });
    // Let go outside the window, it makes no click.
    window.addEventListener('pointerup', () => setTimeout(() => over.abort()), { signal: over.signal });
    // The click of a press comes when it is let go.
    setTimeout(() => isPressed || over.abort(), REACTION);
  }

  return (draw) => {
    const before = target();
    draw();
    const now = target();
    if (pointer && now && now !== before) drop(pointer);
  };
}
