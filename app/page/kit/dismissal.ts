// A click beside a dialogue closes it, and does nothing else. Both the press and the click must be out there: a reader
// who selects text and lets go too far out loses nothing. Once closed, a dialogue keeps no password.
import type { OpenDialog } from './dialog.ts';
import { hideAndClear } from './password-field.ts';

interface Point {
  readonly target: EventTarget | null;
  readonly clientX: number;
  readonly clientY: number;
}

/** Explicitly closed or busy dialogues stay. */
const mayClose = (dialog: HTMLDialogElement) => !dialog.dataset.explicitClose && dialog.ariaBusy !== 'true';

/**
 * Cards are dialogues beside which the page goes on. A docked Second Layer is none, nor is one in which somebody writes
 * while they read on.
 */
const CARD = 'dialog[open]:not(:modal, #second-layer-dialog, [data-editor])';

/** The dialogue beside which something happens: a modal one has its own backdrop, a card has the whole page. */
function dialogBeside({ target, clientX: x, clientY: y }: Point): HTMLDialogElement | undefined {
  if (target instanceof HTMLDialogElement && target.matches(':modal')) {
    const { left, right, top, bottom } = target.getBoundingClientRect();
    return x < left || x > right || y < top || y > bottom ? target : undefined;
  }
  // What covers the card has nothing to do with it.
  if (target instanceof Element && target.closest('dialog:modal')) return undefined;
  const card = [...document.querySelectorAll<HTMLDialogElement>(CARD)].at(-1);
  return card?.contains(target as Node) ? undefined : card;
}

/** Closes as the Escape key does: whoever owns the dialogue may refuse. */
function dismiss(dialog: HTMLDialogElement): void {
  if (!mayClose(dialog) || !dialog.dispatchEvent(new Event('cancel', { cancelable: true }))) return;
  if (dialog.open) dialog.close('cancel');
}

/** Runs once for each page: scripts from outside may bring the same. */
export function closeByBackdrop(): void {
  const page = globalThis as { TivoraDialogs?: boolean };
  if (page.TivoraDialogs) return;
  page.TivoraDialogs = true;
  let pressedDialog: HTMLDialogElement | undefined;
  document.addEventListener('pointerdown', (event) => (pressedDialog = dialogBeside(event)), true);
  document.addEventListener(
    'click',
    (event) => {
      // Keys and scripts click without a press: they mean what they click.
      if (event.detail === 0) return;
      const lastPressed = pressedDialog;
      pressedDialog = undefined;
      const clicked = dialogBeside(event);
      // The press alone may have closed it.
      if (!clicked && lastPressed?.open !== false) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      if (clicked && clicked === lastPressed) dismiss(clicked);
    },
    true,
  );
  // The event comes late: the dialogue may be open again by now.
  document.addEventListener('close', ({ target }) => target instanceof HTMLDialogElement && forget(target), true);
  closeFromHost();
}

/**
 * Escape doesn't close a dialogue while it is busy: that would promise to undo what is under way. A page can't refuse
 * the browser's `cancel` again and again, but it can refuse the key.
 */
export function staysWhileBusy({ element, signal }: Pick<OpenDialog, 'element' | 'signal'>): void {
  const refuse = (event: KeyboardEvent) => {
    const { key, target } = event;
    const other = target instanceof Element && target.closest('dialog:modal');
    if (key === 'Escape' && element.ariaBusy === 'true' && (!other || other === element)) event.preventDefault();
  };
  document.addEventListener('keydown', refuse, { capture: true, signal });
}

function forget(dialog: HTMLDialogElement): void {
  if (dialog.open) return;
  hideAndClear(dialog);
  for (const input of dialog.querySelectorAll<HTMLInputElement>('input[type=password]')) input.value = '';
}

/** In a frame, a press anywhere in the window around it counts as one beside the dialogue. */
function closeFromHost(): void {
  const host = hostDocument();
  if (!host) return;
  const pageEnd = new AbortController();
  window.addEventListener('pagehide', () => pageEnd.abort(), { once: true });
  host.addEventListener(
    'pointerdown',
    ({ button }) => {
      const last = [...document.querySelectorAll<HTMLDialogElement>('dialog:modal')].at(-1);
      if (button === 0 && last && mayClose(last)) last.close();
    },
    { capture: true, signal: pageEnd.signal },
  );
}

function hostDocument(): Document | undefined {
  if (window.parent === window) return undefined;
  try {
    return window.parent.document;
  } catch {
    // The window around is a page of another origin.
    return undefined;
  }
}
