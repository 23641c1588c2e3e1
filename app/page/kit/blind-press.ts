// News come every few seconds, and may move rows just before somebody presses: then the press would hit another person
// than the one who stood there. Nobody sees so quickly what has come under their pointer, so it doesn't count.
//   const guard = guardPresses()
//   guard(() => draw(news))

/** What somebody sees later than that, they didn't mean; in milliseconds. */
const REACTION = 400;
/** A hand that presses trembles by so many pixels. */
const TREMBLING = 8;
const PRESSED = 'button, a, input, select, textarea, summary, label';

export function guardPresses(signal?: AbortSignal): (draw: () => void) => void {
  let pointer: MouseEvent | undefined;
  // Also while a dialogue covers the rows: once it closes, the pointer is where it was.
  window.addEventListener('pointermove', (event) => (pointer = event), signal ? { signal } : {});
  const target = () => pointer && document.elementFromPoint(pointer.clientX, pointer.clientY)?.closest(PRESSED);

  function drop({ clientX, clientY }: MouseEvent): void {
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
