// A click beside a dialogue closes it. Both the press and the click must be out there:
// who marks text and lets go too far out loses nothing.

interface Point {
  readonly target: EventTarget | null;
  readonly clientX: number;
  readonly clientY: number;
}

/** Explicitly closed or busy dialogues stay. */
const mayClose = (dialog: HTMLDialogElement) => !dialog.dataset.explicitClose && dialog.ariaBusy !== 'true';

function backdropOf({ target, clientX: x, clientY: y }: Point): HTMLDialogElement | undefined {
  if (!(target instanceof HTMLDialogElement) || !target.matches(':modal')) return undefined;
  const { left, right, top, bottom } = target.getBoundingClientRect();
  return x < left || x > right || y < top || y > bottom ? target : undefined;
}

/** Closes as the Escape key does: whoever owns the dialogue may refuse. */
function dismiss(dialog: HTMLDialogElement): void {
  if (mayClose(dialog) && dialog.dispatchEvent(new Event('cancel', { cancelable: true }))) dialog.close();
}

export function closeByBackdrop(): void {
  let pressed: HTMLDialogElement | undefined;
  document.addEventListener('pointerdown', (event) => (pressed = backdropOf(event)), true);
  document.addEventListener(
    'click',
    (event) => {
      const clicked = backdropOf(event);
      if (clicked && clicked === pressed) dismiss(clicked);
      pressed = undefined;
    },
    true,
  );
  closeFromHost();
}

/** In a frame, a press anywhere in the window around it counts as one beside the dialogue. */
function closeFromHost(): void {
  const host = hostDocument();
  if (!host) return;
  const left = new AbortController();
  window.addEventListener('pagehide', () => left.abort(), { once: true });
  host.addEventListener(
    'pointerdown',
    ({ button }) => {
      const last = [...document.querySelectorAll<HTMLDialogElement>('dialog:modal')].at(-1);
      if (button === 0 && last && mayClose(last)) last.close();
    },
    { capture: true, signal: left.signal },
  );
}

function hostDocument(): Document | undefined {
  if (window.parent === window) return undefined;
  try {
    return window.parent.document;
  } catch {
    // A page of another origin.
    return undefined;
  }
}
