// What somebody writes in a chat, as its draft keeps it until everybody can read it there.
//
//   field ──sent──▶ under way ──accepted──▶ gone
//     ▲                 │
//     └─refused, or lost┘   Then it stands in the field again, and remembers the attempt: it may have arrived.
//
// The main process knows which words are under way and which are gone, whatever window sent them. What a window still
// has of them is put right by that: see `settled`.
import type { ChatMessage } from '../chat/chat-protocol.ts';
import type { ConversationMessage } from '../conversations/conversations.ts';
import { isRecord, itemsOf } from '../is-record.ts';
import { isServerId } from '../server-ids.ts';

export interface Words {
  readonly text: string;
  readonly files: readonly string[];
}

export interface SentWords extends Words {
  /** Goes along each time: a server that has the words already doesn't take them twice. */
  readonly id: string;
  /** Only a later message can be these words: as conversations number them, or by the time of a public chat. */
  readonly after: number;
  /** So many with the same words stood there already, or were on their way before. */
  readonly behind: number;
  /** Who sent them, where that name changes with each connection. */
  readonly by?: string;
  /** They were written out of these, which may have arrived as they were. */
  readonly outOf?: readonly SentWords[];
}

export interface WordsDraft extends Words {
  /** They have left the field, in this order. */
  readonly sent: readonly SentWords[];
  /** They came back to the field, and stand first there unless somebody has changed them. */
  readonly back: readonly SentWords[];
}

/** A message that stands in the chat. */
export interface StandingWords extends Words {
  readonly at: number;
  readonly by: string;
  readonly own: boolean;
}

export type DeliveryState = 'under way' | 'gone' | undefined;

/** What all windows know of the words that were sent. */
export interface SendingState {
  readonly underWay: readonly string[];
  /** Accepted a moment ago. */
  readonly gone: readonly string[];
  /** The keys of drafts whose words didn't go out. */
  readonly unsent: readonly string[];
}

export const NO_WORDS: WordsDraft = { text: '', files: [], sent: [], back: [] };

const joined = (...texts: readonly string[]) => texts.filter(Boolean).join('\n');
const textIn = (value: unknown) => (typeof value === 'string' ? value : '');
const numberIn = (value: unknown) => (Number.isFinite(value) ? Number(value) : 0);
const sameFiles = (one: readonly string[], other: readonly string[]) =>
  one.length === other.length && one.every((file) => other.includes(file));

export const isNothing = ({ text, files }: Words): boolean => !text.trim() && !files.length;

function sentIn(value: unknown): readonly SentWords[] {
  if (!isRecord(value)) return [];
  // In drafts of private conversations, from before the public ones remembered any.
  const { id = value.requestId, by } = value;
  if (!isServerId(id)) return [];
  const words = { text: textIn(value.text), files: itemsOf(value.files).filter(isServerId) };
  const place = { after: numberIn(value.after), behind: numberIn(value.behind) };
  const outOf = itemsOf(value.outOf).flatMap(sentIn);
  return [{ id, ...words, ...place, ...(typeof by === 'string' ? { by } : {}), ...(outOf.length ? { outOf } : {}) }];
}

/** A draft is a text of its own, or a record with one. */
export function wordsIn(value: unknown): WordsDraft {
  if (!isRecord(value)) return { ...NO_WORDS, text: textIn(value) };
  return {
    text: textIn(value.text),
    files: itemsOf(value.files).filter(isServerId),
    sent: itemsOf(value.sent).flatMap(sentIn),
    back: [...itemsOf(value.back).flatMap(sentIn), ...sentIn(value.attempt)],
  };
}

/** As it lies in a draft. */
export const asValue = ({ text, files, sent, back }: WordsDraft): Readonly<Record<string, unknown>> => ({
  text,
  ...(files.length ? { files } : {}),
  ...(sent.length ? { sent } : {}),
  ...(back.length ? { back } : {}),
});

/** All of them, wherever they stand by now. */
export const allText = ({ text, sent }: WordsDraft): string => joined(...sent.map((words) => words.text), text);

export const isBlank = (draft: WordsDraft): boolean => isNothing(draft) && !draft.sent.length;

/** They stand first there, as a line of their own. */
const beginsWith = ({ text, files }: Words, first: Words): boolean =>
  (!first.text || `${text}\n`.startsWith(`${first.text}\n`)) && first.files.every((file) => files.includes(file));

export const without = ({ text, files }: Words, gone: Words): Words => ({
  text: gone.text && text.startsWith(gone.text) ? text.slice(gone.text.length).replace(/^\n/, '') : text,
  files: files.filter((file) => !gone.files.includes(file)),
});

/** These are in the chat: nobody has to send them any more. */
function withoutGone(draft: WordsDraft, isGone: (words: SentWords) => boolean): WordsDraft {
  if (![...draft.sent, ...draft.back].some(isGone)) return draft;
  let field: Words = draft;
  // If they were changed, they mean something else by now.
  for (const words of draft.back) if (isGone(words) && beginsWith(field, words)) field = without(field, words);
  const stays = (words: SentWords) => !isGone(words);
  return { text: field.text, files: field.files, sent: draft.sent.filter(stays), back: draft.back.filter(stays) };
}

/** The same of what is stored: a window that hasn't heard yet may save words that are gone. Null is no draft. */
export function valueWithoutGone(value: unknown, gone: readonly string[]): unknown {
  if (!isRecord(value)) return value;
  const draft = wordsIn(value);
  const remaining = withoutGone(draft, ({ id }) => gone.includes(id));
  if (remaining === draft) return value;
  const { text: _, files, sent, back, attempt, ...others } = value;
  return isBlank(remaining) ? null : { ...others, ...asValue(remaining) };
}

/** As it is now: what was accepted has gone, and what nobody is sending any more stands in the field again. */
export function settled(draft: WordsDraft, fateOf: (id: string) => DeliveryState): WordsDraft {
  const remaining = withoutGone(draft, ({ id }) => fateOf(id) === 'gone');
  const returned = remaining.sent.filter(({ id }) => fateOf(id) !== 'under way');
  if (!returned.length) return remaining;
  return {
    text: joined(...returned.map(({ text }) => text), remaining.text),
    files: [...new Set([...returned, remaining].flatMap(({ files }) => files))],
    sent: remaining.sent.filter((words) => !returned.includes(words)),
    back: [...returned, ...remaining.back],
  };
}

/** How many of the messages can be these words. */
export const countOf = (words: Words & Pick<SentWords, 'after' | 'by'>, messages: readonly StandingWords[]): number =>
  messages.filter(
    ({ at, own, by, text, files }) =>
      at > words.after &&
      (own || by === words.by) &&
      text.trim() === words.text.trim() &&
      sameFiles(files, words.files),
  ).length;

/** They are there to read. Their sender may hear of that only later, or never. */
export const isDelivered = (words: SentWords, messages: readonly StandingWords[]): boolean =>
  countOf(words, messages) > words.behind;

/** What came back, and stands in the chat all the same: only its answer was lost. */
export const arrivedOf = (draft: WordsDraft, messages: readonly StandingWords[]): readonly string[] =>
  draft.back
    // Anyone who has written on in the same line has to see what is left: with the next press.
    .filter((words) => beginsWith(draft, words) && isDelivered(words, messages))
    .map(({ id }) => id);

/** Of a public chat. */
export const standingIn = (
  messages: readonly ChatMessage[] | undefined,
  isOwn: (message: ChatMessage) => boolean,
): readonly StandingWords[] =>
  (messages ?? []).map((each) => ({ text: each.text, files: [], at: each.at, by: each.sender, own: isOwn(each) }));

/**
 * The same once it is known. Who is there comes together with what was said: before that, an empty chat may be full of
 * messages from earlier, and none of them is what somebody says now.
 */
export const heardIn = (
  messages: readonly ChatMessage[] | undefined,
  people: number | undefined,
  isOwn: (message: ChatMessage) => boolean,
): readonly StandingWords[] | undefined => (messages?.length || people ? standingIn(messages, isOwn) : undefined);

/** Of a conversation that this account is in. */
export const standingInTalk = (
  messages: readonly ConversationMessage[],
  account: string | undefined,
): readonly StandingWords[] =>
  messages.map(({ sequence, author, body, files }) => ({
    text: body,
    files: files.map(({ id }) => id),
    at: sequence,
    by: author,
    own: author === account,
  }));

/** What goes out now: what came back as it was, maybe only its answer was lost, and then the rest. */
export function piecesOf(field: Words, [first, ...others]: readonly SentWords[]): readonly (Words | SentWords)[] {
  if (!first || !beginsWith(field, first)) return isNothing(field) ? [] : [{ text: field.text, files: field.files }];
  return [first, ...piecesOf(without(field, first), others)];
}

/** Somebody typed here before it was known what another window had written there: nobody loses a word. */
export function joinedWith(theirs: WordsDraft, before: WordsDraft, ours: WordsDraft): WordsDraft {
  const joinedLists = (own: readonly SentWords[], others: readonly SentWords[]) => [
    ...others,
    ...own.filter(({ id }) => !others.some((each) => each.id === id)),
  ];
  const typed = ours.text.startsWith(before.text) ? ours.text.slice(before.text.length).replace(/^\n/, '') : ours.text;
  const newlySent = ours.sent.filter(({ id }) => !before.sent.some((words) => words.id === id));
  const left = newlySent.reduce<Words>(without, theirs);
  const sent = joinedLists(ours.sent, theirs.sent);
  return {
    text: joined(left.text, typed),
    files: [...new Set([...left.files, ...ours.files])],
    sent,
    back: joinedLists(ours.back, theirs.back).filter(({ id }) => !sent.some((words) => words.id === id)),
  };
}
