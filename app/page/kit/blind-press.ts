// News, and the answer on a slow line, may move rows just before somebody presses: then the press would hit another person
// than the one who stood there. Nobody sees so quickly what has come under their pointer, so it doesn't count.
//   const guard = guardPresses()
//   guard(() => draw(news))
import { reachableFrames } from './reachable-frames.ts';

/** What has come under a pointer in the last so many milliseconds, nobody has seen yet. */
const REACTION = 400;
/** A hand that presses trembles by so many pixels. */
const TREMBLING = 8;
const PRESSED = 'button, a, input, select, textarea, summary, label';

type Point = Pick<MouseEvent, 'clientX' | 'clientY'>;

/**
 * Where the pointer is. All guards of a page know it from the first one on: a dialogue opens under a pointer that
 * rests.
 */
let pointer: Point | undefined;
let isFollowed = false;

/** Frames keep the pointer's way in them to themselves: the page hears only that it enters. */
function followPointer(): void {
  if (isFollowed) return;
  isFollowed = true;
  const moved = (to: Point) => (pointer = to);
  const followed = new WeakSet<Document>();
  function enter({ target }: Event): void {
    if (!(target instanceof HTMLIFrameElement)) return;
    const frame = reachableFrames().find(({ frameElement }) => frameElement === target);
    if (!frame || followed.has(frame.document)) return;
    followed.add(frame.document);
    frame.document.addEventListener('pointermove', ({ clientX, clientY }) => {
      const { left, top, width } = target.getBoundingClientRect();
      const scale = width / frame.innerWidth;
      moved({ clientX: left + clientX * scale, clientY: top + clientY * scale });
    });
  }
  window.addEventListener('pointermove', moved);
  window.addEventListener('pointerover', enter);
}

const underPointer = () => pointer && document.elementFromPoint(pointer.clientX, pointer.clientY)?.closest(PRESSED);

let dropping: AbortController | undefined;

function drop({ clientX, clientY }: Point): void {
  // Whoever presses once more means it, however often something has come.
  dropping?.abort();
  const over = new AbortController();
  dropping = over;
  let isPressed = false;
  const isElsewhere = (to: Point) => !isPressed && Math.hypot(to.clientX - clientX, to.clientY - clientY) > TREMBLING;
  const ignore = (event: MouseEvent) => {
    // Keys and scripts press what they mean, and so does a finger that touches another place.
    if (event.detail === 0 || isElsewhere(event)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    isPressed = event.type === 'mousedown';
    if (!isPressed) over.abort();
  };
  const follow = (event: MouseEvent) => isElsewhere(event) && over.abort();
  for (const type of ['mousedown', 'click'] as const) {
    window.addEventListener(type, ignore, { capture: true, signal: over.signal });
  }
  window.addEventListener('pointermove', follow, { signal: over.signal });
  // A press that is let go outside the window makes no click.
  window.addEventListener('pointerup', () => setTimeout(() => over.abort()), { signal: over.signal });
  // The click of a press comes when it is let go.
  setTimeout(() => isPressed || over.abort(), REACTION);
}

function guard(draw: () => void): void {
  const before = underPointer();
  draw();
  const now = underPointer();
  if (pointer && now && now !== before) drop(pointer);
}

export function guardPresses(): typeof guard {
  followPointer();
  return guard;
}
