// Escape asks before it closes a dialogue with something that nobody can bring back, such as a recording. The
// dialogue's buttons do what they say.
//   askFirst(dialog, () => recording, () => ({ heading, text, send: t('Verwerfen') }))
import type { OpenDialog } from './dialog.ts';
import { type OpenForm, openConfirm, type Question } from './form.ts';

export function askFirst(
  { element, signal }: Pick<OpenDialog, 'element' | 'signal'>,
  isLost: () => boolean,
  question: () => Omit<Question, 'submit'>,
): void {
  let openQuestion: OpenForm | undefined;
  const ask = (event: Event) => {
    if (event.defaultPrevented || !isLost()) return;
    event.preventDefault();
    // One press of the key causes both events.
    if (openQuestion?.signal.aborted === false) return;
    openQuestion = openConfirm({
      ...question(),
      async submit() {
        // The dialogue closes as with Escape: what can be kept is.
        element.close('cancel');
        return { ok: true };
      },
    });
  };
  element.addEventListener('cancel', ask, { signal });
  element.addEventListener('keydown', (event) => event.key === 'Escape' && ask(event), { signal });
  // The dialogue may close by itself meanwhile, say because its window is hidden.
  signal.addEventListener('abort', () => openQuestion?.close(), { once: true });
}
