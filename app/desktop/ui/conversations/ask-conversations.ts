// Asks for the signed-in member's conversations. What this window knows of them already doesn't come again.

import { type Conversation, MOST_AT_ONCE } from '../../../shared/conversations/conversations.ts';
import {
  type KnownConversations,
  NOTHING_KNOWN,
  revisionsOf,
  withAnswer,
} from '../../../shared/conversations/known-conversations.ts';
import { askServer } from '../ground/ask-server.ts';
import { appState } from '../ground/state.ts';

/** In characters: what fills a window comes first. */
const FIRST = 30_000;
/** Then as much comes at once as the line brings in so many milliseconds. */
const PATIENCE = 4000;
/** A window that lists the conversations asks more often than once in so many milliseconds. */
const CURRENT = 15_000;

let known = NOTHING_KNOWN;
let knownSince = Number.NEGATIVE_INFINITY;
let most = FIRST;
let owner: string | undefined;

/** A long list takes several questions: the latest conversations come with the first. */
export async function askConversations(): Promise<KnownConversations> {
  const account = appState()?.account?.id;
  if (account !== owner) [owner, known, knownSince, most] = [account, NOTHING_KNOWN, Number.NEGATIVE_INFINITY, FIRST];
  if (!account) return NOTHING_KNOWN;
  const [before, wanted] = [known, most];
  // The line may have become slow: if the answer doesn't come in time, the next one is shorter.
  most = FIRST;
  const askedAt = performance.now();
  const answer = await askServer('conversations', { known: revisionsOf(before), most: wanted });
  const { length } = JSON.stringify(answer);
  const speed = length / (performance.now() - askedAt);
  const now = withAnswer(before, answer);
  if (account !== owner) return now;
  known = now;
  knownSince = askedAt;
  // A short answer, such as that there is nothing new, tells nothing of the line.
  most = length < FIRST ? wanted : Math.min(MOST_AT_ONCE, Math.max(FIRST, Math.round(speed * PATIENCE)));
  return now;
}

/** Waits for the last one. A window that lists them has all already; any other asks. */
export async function askAllConversations(): Promise<readonly Conversation[]> {
  const isCurrent = owner === appState()?.account?.id && performance.now() - knownSince < CURRENT;
  if (isCurrent && !known.more) return known.items;
  for (;;) {
    const { items, more } = await askConversations();
    if (!more) return items;
  }
}
