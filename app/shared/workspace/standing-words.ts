// Which words of an author stand in a chat already. A message names the request that brought it, so that its author's
// apps know it exactly. Older messages, and all those of older servers, name none: if one of them says the same as words
// whose answer was lost, it may be these words or earlier ones.
import type { ChatMessage } from '../chat/chat-protocol.ts';
import type { ConversationMessage } from '../conversations/conversations.ts';
import type { SentWords, Words } from './words-draft.ts';

export interface StandingWords {
  /** The ids of the requests that brought the author's messages. */
  readonly ids: ReadonlySet<string>;
  /** What the author's messages say that name no request. */
  readonly unnamed: readonly Words[];
}

type Named = Pick<ChatMessage, 'requestId'>;

export const requestsOf = (messages: readonly Named[] = []): ReadonlySet<string> =>
  new Set(messages.flatMap(({ requestId }) => requestId ?? []));

/** What the reader has said in a public chat. */
export const standingIn = (
  messages: readonly ChatMessage[] = [],
  isOwn: (message: ChatMessage) => boolean,
): StandingWords => ({
  ids: requestsOf(messages),
  unnamed: messages.filter((message) => !message.requestId && isOwn(message)).map(({ text }) => ({ text, files: [] })),
});

/** What this account has said in a conversation. */
export const standingInTalk = (
  messages: readonly ConversationMessage[] = [],
  account: string | undefined,
): StandingWords => ({
  ids: requestsOf(messages),
  unnamed: messages
    .filter(({ requestId, author }) => !requestId && author === account)
    .map(({ body, files }) => ({ text: body, files: files.map(({ id }) => id) })),
});

/** Whether the words may stand there. That is certain only if their message names its request. */
export const mayStand = (words: SentWords, { ids, unnamed }: StandingWords): boolean =>
  ids.has(words.id) ||
  unnamed.some(
    ({ text, files }) =>
      text.trim() === words.text.trim() &&
      files.length === words.files.length &&
      files.every((file) => words.files.includes(file)),
  );
