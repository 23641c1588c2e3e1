// While a form is on its way, nothing more is written or chosen in it: its success would take that along, unread. The
// focus stays where it is, and what stands there can be read and copied.

const CHOSEN = 'select, [type=checkbox], [type=radio], [type=file], .body button';
/** Keys that lead on, or out. */
const PASSES = ['Tab', 'Shift', 'Escape'];

const HELD = 'held';

type Text = HTMLInputElement | HTMLTextAreaElement;

/** Holds the form, and returns the undo. */
export function holdForm(form: HTMLFormElement): () => void {
  const texts = [...form.querySelectorAll<Text>('input, textarea')].filter(({ readOnly }) => !readOnly);
  for (const text of texts) {
    text.setAttribute('readonly', HELD);
    text.dataset.held = '';
  }
  const holdController = new AbortController();
  const refuse = (event: Event) => {
    const passes = event instanceof KeyboardEvent && PASSES.includes(event.key);
    if (passes || !(event.target as Element).closest(CHOSEN)) return;
    event.preventDefault();
    event.stopPropagation();
  };
  for (const type of ['mousedown', 'keydown', 'click']) {
    form.addEventListener(type, refuse, { capture: true, signal: holdController.signal });
  }
  return () => {
    holdController.abort();
    for (const text of texts) {
      // What was drawn meanwhile, such as the next step, may have made the field read-only for good.
      if (text.getAttribute('readonly') === HELD) text.readOnly = false;
      delete text.dataset.held;
    }
  };
}
