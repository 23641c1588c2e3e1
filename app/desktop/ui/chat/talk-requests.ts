// What the chats ask of the main process while people talk.
import { toast } from '../../../page/kit/toast.ts';
import { t, tAny } from '../../../page/texts.ts';
import type { Requests } from '../../../shared/requests.ts';
import { request } from '../ground/bridge.ts';
import { appState } from '../ground/state.ts';

/** Over with the next text that goes through. */
let refused = new AbortController();

/** True when the server has the text. A refusal says why. */
export async function delivered<Name extends 'send-message' | 'send-community-message'>(
  name: Name,
  text: Requests[Name]['in'],
): Promise<boolean> {
  const profile = appState()?.profileKey;
  const reply = await request(name, text as never).catch(() => undefined);
  if (reply?.ok) {
    refused.abort();
    refused = new AbortController();
  } else {
    const why = tAny(reply?.error || t('Nachricht konnte nicht gesendet werden. Bitte Verbindung prüfen.'));
    toast(why, { tone: 'bad', until: refused.signal });
  }
  // After a switch of the account the text stays where it was written.
  return reply?.ok === true && appState()?.profileKey === profile;
}
