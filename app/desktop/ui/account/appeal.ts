// Appeals go through the main process, which adds what makes a guest known; a page outside the app carries them itself.

import { type AskAppeal, openAppeal as openDialog } from '../../../page/account/appeal-dialog.ts';
import type { AppealRequest, AppealState } from '../../../shared/account/appeal-actions.ts';
import type { Reply } from '../../../shared/requests.ts';
import { UserError } from '../../../shared/user-error.ts';
import { request } from '../ground/bridge.ts';
import { committed } from '../ground/drafts.ts';
import { keepWords } from '../ground/kept-words.ts';
import { sendOnce } from '../ground/send-once.ts';

interface Host {
  TivoraAppealRequest?(value: AppealRequest): Promise<Reply<AppealState>>;
}

const ask: AskAppeal = async (value) => {
  const { TivoraAppealRequest: carry } = globalThis as Host;
  const reply = await (carry ? carry(value) : request('appeal', value));
  if (!reply.ok) throw UserError.of(reply.error || 'Einspruch momentan nicht erreichbar.');
  return reply;
};

export function openAppeal(): void {
  const dialog = openDialog(async (value) => {
    const { kind, body, requestId: ownId = '' } = value;
    const state = await sendOnce('appeal', [kind, body], ownId, (requestId) => ask({ ...value, requestId }));
    // The server may have had the text since an earlier try whose answer was lost: the draft is done with then, too.
    if (state.items.some((item) => item.body === body.trim())) committed(dialog.element);
    return state;
  });
  dialog.element.dataset.editor = '';
  keepWords(dialog, 'appeal', (field) => field !== 'password');
}
