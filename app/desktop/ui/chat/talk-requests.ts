// What the chats ask of the main process while people talk.
import { t, tAny } from '../../../page/texts.ts';
import type { ChatWords, Requests } from '../../../shared/requests.ts';
import { request } from '../ground/bridge.ts';
import { tellUnsent, wentOut } from '../ground/tell-unsent.ts';

/** Gives true when the server has the words. A refusal says why, and leads to where they stand again. */
export async function delivered<Name extends 'send-message' | 'send-community-message'>(
  name: Name,
  words: ChatWords & Requests[Name]['in'],
): Promise<boolean> {
  const reply = await request(name, words as never).catch(() => undefined);
  const key = words.draft?.key ?? '';
  if (reply?.ok) wentOut(key);
  else {
    const reason = tAny(reply?.error || t('Nachricht konnte nicht gesendet werden. Bitte Verbindung prüfen.'));
    tellUnsent({ key, reason });
  }
  return reply?.ok === true;
}
