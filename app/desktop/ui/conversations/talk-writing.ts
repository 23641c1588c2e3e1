// What members write to each other, until the server has it. Words and files belong to their conversation from the
// first letter on, and outlive the window and the app.
//
//   field ──send──▶ under way ──accepted──▶ gone                The draft holds both, in this order.
//     ▲                │
//     ├────refused─────┤
//     └──answer lost───┘   Then the draft remembers the attempt, also after a restart: it may have arrived.

import { newId } from '../../../page/new-id.ts';
import type { ConversationActions } from '../../../shared/conversations/conversation-actions.ts';
import { type ConversationMessage, MOST_FILES } from '../../../shared/conversations/conversations.ts';
import { isRecord } from '../../../shared/is-record.ts';
import { isServerId } from '../../../shared/server-ids.ts';
import { isRefused, UserError } from '../../../shared/user-error.ts';
import { type DraftCache, textOf } from '../ground/draft-cache.ts';

export interface Words {
  readonly text: string;
  readonly files: readonly string[];
}
/** Went out; `after` is the newest message that was known before. The same words go out again as the same request. */
interface Attempt extends Words {
  readonly after: number;
  readonly requestId: string;
}
interface Draft extends Words {
  readonly attempt?: Attempt;
}

type Asked = Pick<ConversationActions, 'messages' | 'message-send'>;
type Ask = <Name extends keyof Asked>(action: Name, fields: Asked[Name]['in']) => Promise<Asked[Name]['out']>;

export interface TalkWritingParts {
  readonly drafts: Pick<DraftCache, 'get' | 'set' | 'remove' | 'flush'>;
  /** Who writes; nobody's words go out in the name of another. */
  account(): string;
  readonly ask: Ask;
  /** Settles when its author can see it among the others. */
  sent(conversation: string): unknown;
  failed(error: unknown): void;
  changed(): void;
}

export interface TalkWriting {
  /** What stands in the field. */
  draft(conversation: string): Words;
  write(conversation: string, text: string): void;
  attach(conversation: string, file: string, name?: string): void;
  /** What the writer's own file is called; nothing of a voice message. */
  nameOf(conversation: string, file: string): string;
  /** Without this, a file that is gone on the server would hold back all words beside it. */
  detach(conversation: string, file: string): void;
  isSending(conversation: string): boolean;
  send(conversation: string): Promise<void>;
  /** These stand there now: an attempt may be among them. */
  heard(conversation: string, messages: readonly ConversationMessage[]): void;
}

/** The title is stored data, and the same in every language. */
const TITLE = 'Persönlich & Gruppen';
const PREFIX = 'private:';
const keyOf = (conversation: string) => `${PREFIX}${conversation}`;

function wordsIn(value: unknown): Words {
  const files = isRecord(value) && Array.isArray(value.files) ? value.files.filter(isServerId) : [];
  return { text: textOf(value), files };
}
const namesIn = (value: unknown): Readonly<Record<string, unknown>> =>
  isRecord(value) && isRecord(value.names) ? value.names : {};
function draftIn(value: unknown): Draft {
  const attempt = isRecord(value) ? value.attempt : undefined;
  if (!isRecord(attempt) || !Number.isSafeInteger(attempt.after)) return wordsIn(value);
  const requestId = isServerId(attempt.requestId) ? attempt.requestId : newId();
  return { ...wordsIn(value), attempt: { ...wordsIn(attempt), after: Number(attempt.after), requestId } };
}

const NOTHING: Words = { text: '', files: [] };
const idOf = ({ id }: { readonly id: string }) => id;
const isNothing = ({ text, files }: Words) => !text.trim() && files.length === 0;
const sameFiles = (one: readonly string[], other: readonly string[]) =>
  one.toSorted().join() === other.toSorted().join();
const isSame = (one: Words, other: Words) => one.text === other.text && sameFiles(one.files, other.files);

const without = ({ text, files }: Words, gone: Words): Words => ({
  text: gone.text && text.startsWith(gone.text) ? text.slice(gone.text.length).replace(/^\n/, '') : text,
  files: files.filter((file) => !gone.files.includes(file)),
});

/** Somebody would lose words that wait to be sent. */
export const hasUnsentTalk = (drafts: Pick<DraftCache, 'entries'>): boolean =>
  drafts.entries().some(([key, value]) => key.startsWith(PREFIX) && !isNothing(wordsIn(value)));

export function createTalkWriting(parts: TalkWritingParts): TalkWriting {
  const { drafts, account, ask, changed } = parts;
  /** By who writes where, as all that follows. */
  const sending = new Set<string>();
  /** Its author doesn't see it yet. */
  const arriving = new Set<string>();
  /** What has left the field. */
  const underWay = new Map<string, Words>();
  /** As the draft stood each time that somebody pressed again before its beginning was sent. */
  const pressed = new Map<string, readonly Words[]>();
  /** The newest message of each conversation that this page has heard of. */
  const newest = new Map<string, number>();

  const know = (conversation: string, sequence = 0) =>
    newest.set(conversation, Math.max(newest.get(conversation) ?? 0, sequence));
  const draftOf = (conversation: string) => draftIn(drafts.get(keyOf(conversation)));
  const placeOf = (conversation: string) => `${account()} ${conversation}`;
  /** Nothing once somebody has deleted the draft. */
  const away = (conversation: string) => {
    const words = underWay.get(placeOf(conversation)) ?? NOTHING;
    return draftOf(conversation).text.startsWith(words.text) ? words : NOTHING;
  };
  const fieldOf = (conversation: string) => without(draftOf(conversation), away(conversation));
  function keep(
    conversation: string,
    { text, files, attempt }: Draft,
    named: Readonly<Record<string, string>> = {},
  ): void {
    if (text || files.length) {
      const known = Object.entries({ ...namesIn(drafts.get(keyOf(conversation))), ...named });
      const names = Object.fromEntries(known.filter(([file]) => files.includes(file)));
      const more = { ...(files.length ? { names } : {}), ...(attempt ? { attempt } : {}) };
      drafts.set(keyOf(conversation), { text, files, title: TITLE, ...more });
    } else drafts.remove(keyOf(conversation));
    changed();
  }
  /** What was written and added meanwhile stays. */
  function takeOut(conversation: string, gone: Words): void {
    underWay.set(placeOf(conversation), without(away(conversation), gone));
    keep(conversation, without(draftOf(conversation), gone));
  }
  const arrivedAmong = (messages: readonly ConversationMessage[], attempt: Attempt) =>
    messages.some(({ sequence, author, body, files }) => {
      const isOwn = sequence > attempt.after && author === account() && body === attempt.text;
      return isOwn && sameFiles(files.map(idOf), attempt.files);
    });

  /** Gives what there is still to send of the words. */
  async function withoutArrived(conversation: string, words: Words): Promise<Words | undefined> {
    const { attempt } = draftOf(conversation);
    if (!attempt) return words;
    const owner = account();
    const { items = [] } = await ask('messages', { conversation });
    if (account() !== owner) return undefined;
    know(conversation, items.at(-1)?.sequence);
    if (!arrivedAmong(items, attempt)) return words;
    takeOut(conversation, attempt);
    // With its beginning sent, its author has to see what is left.
    if (attempt.text && words.text.startsWith(attempt.text)) return undefined;
    return { ...words, files: words.files.filter((file) => !attempt.files.includes(file)) };
  }

  async function deliver(conversation: string, wanted: Words): Promise<void> {
    const owner = account();
    const words = await withoutArrived(conversation, wanted);
    if (!words || isNothing(words) || account() !== owner) return;
    // Those of a message that came back, and what was added since.
    if (words.files.length > MOST_FILES) throw new UserError('Höchstens 8 Anhänge.');
    const draft = draftOf(conversation);
    const requestId = draft.attempt && isSame(draft.attempt, words) ? draft.attempt.requestId : newId();
    // First of all, in case that the app ends before the answer is there.
    keep(conversation, { ...draft, attempt: { ...words, after: newest.get(conversation) ?? 0, requestId } });
    void drafts.flush();
    try {
      const { sequence } = await ask('message-send', { conversation, body: words.text, files: words.files, requestId });
      know(conversation, sequence);
    } catch (error) {
      const { text, files } = draftOf(conversation);
      if (isRefused(error) && account() === owner) keep(conversation, { text, files });
      throw error;
    }
    if (account() === owner) takeOut(conversation, words);
  }

  /** What is to follow these words at once. Whoever has changed it since has to press anew. */
  function pressedBehind(conversation: string, gone: Words): Words | undefined {
    const place = placeOf(conversation);
    const [next, ...others] = (pressed.get(place) ?? [])
      .filter(({ text }) => text.startsWith(gone.text))
      .map((words) => without(words, gone))
      .filter((words) => !isNothing(words));
    pressed.set(place, others);
    return next && draftOf(conversation).text.startsWith(next.text) ? next : undefined;
  }

  function arrive(conversation: string): void {
    const place = placeOf(conversation);
    arriving.add(place);
    void Promise.resolve(parts.sent(conversation)).finally(() => {
      arriving.delete(place);
      changed();
    });
  }

  return {
    draft: fieldOf,
    write(conversation, text) {
      const all = [away(conversation).text, text].filter(Boolean).join('\n');
      keep(conversation, { ...draftOf(conversation), text: all });
    },
    attach(conversation, file, name) {
      const draft = draftOf(conversation);
      keep(conversation, { ...draft, files: [...draft.files, file] }, name ? { [file]: name } : {});
    },
    nameOf(conversation, file) {
      const name = namesIn(drafts.get(keyOf(conversation)))[file];
      return typeof name === 'string' ? name : '';
    },
    detach(conversation, file) {
      const draft = draftOf(conversation);
      keep(conversation, { ...draft, files: draft.files.filter((each) => each !== file) });
    },
    isSending: (conversation) => [sending, arriving].some((places) => places.has(placeOf(conversation))),
    async send(conversation) {
      if (isNothing(fieldOf(conversation))) return;
      const { text, files } = draftOf(conversation);
      const place = placeOf(conversation);
      underWay.set(place, { text, files });
      changed();
      if (sending.has(place)) {
        pressed.set(place, [...(pressed.get(place) ?? []), { text, files }]);
        return;
      }
      const owner = account();
      sending.add(place);
      try {
        for (let words: Words | undefined = { text, files }; words && !isNothing(words); ) {
          await deliver(conversation, words);
          if (account() !== owner) break;
          arrive(conversation);
          words = pressedBehind(conversation, words);
        }
      } catch (error) {
        parts.failed(error);
      }
      pressed.delete(place);
      sending.delete(place);
      underWay.delete(place);
      changed();
    },
    heard(conversation, messages) {
      know(conversation, messages.at(-1)?.sequence);
      const { attempt, text, files } = draftOf(conversation);
      // Whoever has written on is asked with the next press.
      const isLeft = attempt && isSame(attempt, { text, files });
      if (isLeft && !sending.has(placeOf(conversation)) && arrivedAmong(messages, attempt))
        takeOut(conversation, attempt);
    },
  };
}
