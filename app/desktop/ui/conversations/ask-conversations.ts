// Asks for the signed-in member's conversations. What this window knows of them already doesn't come again.

import type { Conversation } from '../../../shared/conversations/conversations.ts';
import {
  type KnownConversations,
  NOTHING_KNOWN,
  revisionsOf,
  withAnswer,
} from '../../../shared/conversations/known-conversations.ts';
import { askServer } from '../ground/ask-server.ts';
import { appState } from '../ground/state.ts';

let known = NOTHING_KNOWN;
let owner: string | undefined;

/** A long list takes several questions: the latest conversations come with the first. */
export async function askConversations(): Promise<KnownConversations> {
  const account = appState()?.account?.id;
  if (account !== owner) [owner, known] = [account, NOTHING_KNOWN];
  if (!account) return NOTHING_KNOWN;
  const before = known;
  const answer = await askServer('conversations', { known: revisionsOf(before) });
  const now = withAnswer(before, answer);
  if (account === owner) known = now;
  return now;
}

/** Waits for the last one. */
export async function askAllConversations(): Promise<readonly Conversation[]> {
  for (;;) {
    const { items, more } = await askConversations();
    if (!more) return items;
  }
}
