// "Sperre & Einspruch" on the account page. What Escape took stands there again, without the password; and sent once
// more after a lost answer, the same words are the same appeal.
import { type AskAppeal, openAppeal as openDialog } from '../../page/account/appeal-dialog.ts';
import { DISMISSED } from '../../page/kit/dialog.ts';
import { countAsTyped, keepTyped } from '../../page/kit/form.ts';

let unsentBody = '';
let unanswered: { readonly body: string; readonly requestId: string } | undefined;
let reader = {};

/** Forgets what was written here: somebody else may sit here by now. */
export function forgetAppeal(): void {
  unsentBody = '';
  unanswered = undefined;
  reader = {};
}

export function openAppeal(ask: AskAppeal): void {
  const dialog = openDialog(async (request) => {
    const { body, requestId: ownId = '' } = request;
    const { requestId } = unanswered?.body === body ? unanswered : { requestId: ownId };
    unanswered = { body, requestId };
    const state = await ask({ ...request, requestId });
    unanswered = undefined;
    return state;
  });
  const { element, signal } = dialog;
  const author = reader;
  keepTyped(dialog);
  const field = element.querySelector('textarea') as HTMLTextAreaElement;
  field.value = unsentBody;
  countAsTyped(dialog);
  signal.addEventListener('abort', () => {
    if (author === reader) unsentBody = signal.reason === DISMISSED ? field.value : '';
  });
}
