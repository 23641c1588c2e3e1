// Anyone who closes a form after a lost answer finds their words again when it opens: sent as they are, they are the
// request that may have arrived. The form's own id is for all other words.
import { profileNow } from './state.ts';

const unanswered = new Map<string, { readonly words: string; readonly requestId: string }>();

/** `place` says what the words are about. */
export async function sendOnce<Sent>(
  place: string,
  said: unknown,
  ownId: string,
  send: (requestId: string) => Promise<Sent>,
): Promise<Sent> {
  const key = `${profileNow()} ${place}`;
  const words = JSON.stringify(said);
  const before = unanswered.get(key);
  const requestId = before?.words === words ? before.requestId : ownId;
  unanswered.set(key, { words, requestId });
  const sent = await send(requestId);
  unanswered.delete(key);
  return sent;
}

/** To be called after a deletion: the same words written again are a new request, and not the one that was deleted. */
export const forgetUnanswered = (): void => unanswered.clear();
