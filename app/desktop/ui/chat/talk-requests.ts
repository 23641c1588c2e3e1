// What the chats ask of the main process while people talk.
import { t, tAny } from '../../../page/texts.ts';
import type { ChatWords, Requests } from '../../../shared/requests.ts';
import { request } from '../ground/bridge.ts';
import { tellUnsent, wentOut } from '../ground/tell-unsent.ts';

/** True when the server has the words. A refusal says why; `field` gives where they stand again. */
export async function delivered<Name extends 'send-message' | 'send-community-message'>(
  name: Name,
  words: ChatWords & Requests[Name]['in'],
  field: () => string | undefined,
): Promise<boolean> {
  const reply = await request(name, words as never).catch(() => undefined);
  if (reply?.ok) wentOut();
  else {
    const reason = tAny(reply?.error || t('Nachricht konnte nicht gesendet werden. Bitte Verbindung prüfen.'));
    tellUnsent({ key: words.draft?.key ?? '', reason, field: field() });
  }
  return reply?.ok === true;
}
