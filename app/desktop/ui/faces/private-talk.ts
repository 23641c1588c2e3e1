import { t, tAny } from '../../../page/texts.ts';
import { UserError } from '../../../shared/user-error.ts';
import { request } from '../ground/bridge.ts';
import { closeDialogsBehind } from '../ground/close-dialogs-behind.ts';
import { stillWaiting } from '../ground/still-waiting.ts';
import { tellTurned } from '../ground/tell-writing.ts';
import { askPeople } from './ask-people.ts';

/**
 * To be called at a press. Gives what opens the one private conversation with a member, old or new, unless the user has
 * moved on since that press. It may run again.
 */
export function wayToTalk(username: string): () => Promise<{ readonly ok: true }> {
  const [waits, leave] = [stillWaiting(), closeDialogsBehind()];
  // The server may take its time: a page that the user asked for before waits behind its tab from now on.
  tellTurned();
  return async () => {
    const { id } = await askPeople('conversation-create', { type: 'dm', username });
    if (waits()) {
      const reply = await request('open-inbox', id);
      if (!reply.ok) throw UserError.of(tAny(reply.error || t('Bitte erneut versuchen.')));
      leave();
    }
    return { ok: true };
  };
}
