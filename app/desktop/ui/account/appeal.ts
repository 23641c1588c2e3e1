// Appeals go through the main process, which adds what makes a guest known; a page outside the app carries them itself.

import { type AskAppeal, openAppeal as openDialog } from '../../../page/account/appeal-dialog.ts';
import type { AppealRequest, AppealState } from '../../../shared/account/appeal-actions.ts';
import type { Reply } from '../../../shared/requests.ts';
import { UserError } from '../../../shared/user-error.ts';
import { request } from '../ground/bridge.ts';
import { keepWords } from '../ground/kept-words.ts';

interface Host {
  TivoraAppealRequest?(value: AppealRequest): Promise<Reply<AppealState>>;
}

const ask: AskAppeal = async (value) => {
  const { TivoraAppealRequest: carry } = globalThis as Host;
  const reply = await (carry ? carry(value) : request('appeal', value));
  if (!reply.ok) throw UserError.of(reply.error || 'Einspruch momentan nicht erreichbar.');
  return reply;
};

export const openAppeal = (): void => keepWords(openDialog(ask), 'appeal', (field) => field !== 'password');
