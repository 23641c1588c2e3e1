// What somebody writes in a chat, until everybody can read it there. It is a draft at once, and outlives its field, its
// window and the app. What was sent has left the field at once, and stands above it until it is in the chat. Refused, or
// without an answer, it comes back: nothing goes out by itself. `unsent-words.ts` in the shared rules draws the way.
import {
  arrivedOf,
  countOf,
  type DeliveryState,
  isDelivered,
  isNothing,
  piecesOf,
  type SentWords,
  type StandingWords,
  settled,
  type Words,
  type WordsDraft,
  without,
} from '../../shared/workspace/unsent-words.ts';
import { newId } from '../new-id.ts';

export interface WordsDrafts {
  get(place: string): WordsDraft;
  set(place: string, draft: WordsDraft): void;
  /** Afterwards it holds what other windows have written, too. */
  catchUp(place: string): Promise<void>;
  /** What the app knows of words that any window has sent. */
  fateOf(id: string): DeliveryState;
  /** These stand in the chat, whatever was answered. */
  arrived(place: string, ids: readonly string[]): void;
}

export interface UnsentWordsParts {
  readonly drafts: WordsDrafts;
  /** True when the other side has them, or the place that they have there. If it refuses, it has told why. */
  send(words: SentWords, place: string): Promise<boolean | number>;
  /** What stands there, oldest first, as far as this window shows it; nothing before it is known. */
  messages(place: string): readonly StandingWords[] | undefined;
  /** Where that comes only now and then: asks for it. Nothing where this fails: it has told why. */
  newest?(place: string): Promise<readonly StandingWords[] | undefined>;
  /** The writer's name, where that changes with each connection. */
  self?(): string;
  changed(): void;
}

export interface UnsentWords {
  /** What stands in the field. */
  field(place: string): Words;
  /** What has left it, and isn't there to read yet. */
  underWay(place: string): readonly SentWords[];
  typed(place: string, text: string): void;
  setFiles(place: string, files: readonly string[]): void;
  /** One after another: refused words must not arrive after the next ones. */
  submit(place: string): void;
  /** Another window may have written on. */
  refresh(place: string): Promise<void>;
}

/** Anyone who goes on typing within this time hasn't seen the words come back. */
const UNSEEN = 1500;
/** Accepted, and yet not to be seen for so long, they may be deleted already. */
const ARRIVES = 15_000;
const MINUTE = 60_000;

const NEVER = { place: '', text: '', at: Number.NEGATIVE_INFINITY };
const sameWords = (one: Words, other: Words) =>
  one.text.trim() === other.text.trim() && one.files.join() === other.files.join();

export function createUnsentWords(
  { drafts, send, messages, newest = async (place) => messages(place) ?? [], self, changed }: UnsentWordsParts,
  now: () => number = () => performance.now(),
): UnsentWords {
  /** Handed over here, without an answer yet. The app may not have told of them. */
  const unansweredIds = new Set<string>();
  const acceptedIds = new Set<string>();
  /** They come back as soon as the app knows. */
  const failedIds = new Set<string>();
  let arriving: readonly { readonly place: string; readonly words: SentWords; readonly until: number }[] = [];
  /** By place: whether what is sent next may go. */
  const turns = new Map<string, Promise<boolean>>();
  /** By place: it isn't certain yet what stands there. */
  const catchingUp = new Map<string, Promise<void>>();
  let returned = NEVER;

  const fateOf = (id: string): DeliveryState =>
    unansweredIds.has(id) ? 'under way' : acceptedIds.has(id) ? 'gone' : drafts.fateOf(id);

  function draftOf(place: string): WordsDraft {
    const stored = drafts.get(place);
    const draft = settled(stored, fateOf);
    const arrived = arrivedOf(draft, (draft.back.length && messages(place)) || []);
    if (arrived.length) {
      for (const id of arrived) acceptedIds.add(id);
      drafts.arrived(place, arrived);
      return draftOf(place);
    }
    if (draft.back.some(({ id }) => failedIds.delete(id))) {
      // Anyone who is in the middle of a word goes on with it.
      returned = stored.text ? NEVER : { place, text: draft.text, at: now() };
    }
    return draft;
  }
  function onTheWay(place: string): readonly SentWords[] {
    const { sent } = draftOf(place);
    if (!sent.length && !arriving.length) return sent;
    const chatMessages = messages(place) ?? [];
    arriving = arriving.filter(
      (each) => each.until > now() && !(each.place === place && isDelivered(each.words, chatMessages)),
    );
    const accepted = arriving.filter((each) => each.place === place).map(({ words }) => words);
    return [...accepted, ...sent].filter((words) => !isDelivered(words, chatMessages));
  }

  /** Words that came back and were changed since may have arrived as they were. */
  async function mayGo(place: string, next: readonly SentWords[], doubtful: readonly SentWords[]): Promise<boolean> {
    const chatMessages = await newest(place);
    if (!chatMessages) return false;
    const arrived = doubtful.filter((words) => isDelivered(words, chatMessages));
    if (!arrived.length) return true;
    // With the beginning sent, their author has to see what is left.
    const draft = drafts.get(place);
    // What is left is another message.
    const remainderOf = (words: SentWords): SentWords => {
      if (!next.some(({ id }) => id === words.id)) return words;
      const outOf = words.outOf?.filter(({ id }) => !arrived.some((each) => each.id === id)) ?? [];
      const rest = { ...words, ...arrived.reduce<Words>(without, words) };
      return { ...rest, id: newId(), behind: countOf(rest, chatMessages), outOf };
    };
    drafts.set(place, { ...draft, sent: draft.sent.map(remainderOf).filter((words) => !isNothing(words)) });
    return false;
  }
  async function deliver(place: string, words: SentWords, turn: Promise<boolean> | undefined): Promise<void> {
    const accepted = (turn === undefined || (await turn)) && (await send(words, place));
    unansweredIds.delete(words.id);
    if (accepted) {
      acceptedIds.add(words.id);
      const exactly = accepted === true ? words : { ...words, after: accepted - 1, behind: 0 };
      arriving = [...arriving, { place, words: exactly, until: now() + ARRIVES }];
    } else failedIds.add(words.id);
    changed();
  }

  return {
    field: draftOf,
    underWay: onTheWay,
    typed(place, next) {
      const { text: returnedText, at } = returned.place === place ? returned : NEVER;
      const unseen = now() - at < UNSEEN && next.startsWith(returnedText) && next !== returnedText;
      returned = NEVER;
      const text = unseen ? [returnedText, next.slice(returnedText.length)].filter(Boolean).join('\n') : next;
      const draft = draftOf(place);
      // Deleted, they are nobody's any more.
      const back = isNothing({ ...draft, text }) ? [] : draft.back;
      drafts.set(place, { ...draft, text, back });
    },
    setFiles(place, files) {
      const draft = draftOf(place);
      drafts.set(place, { ...draft, files, back: isNothing({ ...draft, files }) ? [] : draft.back });
    },
    submit,
    async refresh(place) {
      const { text, files } = draftOf(place);
      const pendingCatchUp = drafts.catchUp(place);
      catchingUp.set(place, pendingCatchUp);
      await pendingCatchUp;
      if (catchingUp.get(place) === pendingCatchUp) catchingUp.delete(place);
      const draft = draftOf(place);
      if (draft.text !== text || draft.files.join() !== files.join()) changed();
    },
  };

  function submit(place: string): void {
    const pendingCatchUp = catchingUp.get(place);
    // Another window may have sent these very words.
    if (pendingCatchUp !== undefined) {
      void pendingCatchUp.then(() => submit(place));
      return;
    }
    const draft = draftOf(place);
    const pieces = piecesOf(draft, draft.back);
    if (!pieces.length) return;
    const chatMessages = messages(place);
    // One that came while a server's clock was ahead says nothing of those that follow. And of a chat that isn't known
    // yet, any message may be an older one. No conversation has so many that this would be a number of theirs.
    const lastAt = chatMessages ? (chatMessages.at(-1)?.at ?? 0) : Number.POSITIVE_INFINITY;
    const after = Math.min(lastAt, Date.now() - MINUTE);
    const earlierWords = [...onTheWay(place)];
    const by = self?.();
    const changedSince = draft.back.filter((words) => !pieces.includes(words));
    const outOf = changedSince.flatMap((words) => [words, ...(words.outOf ?? [])]);
    const next = pieces.map((piece): SentWords => {
      const fresh = { ...piece, after, ...(by ? { by } : {}) };
      const behind =
        countOf(fresh, chatMessages ?? []) + earlierWords.filter((words) => sameWords(words, piece)).length;
      const words = 'id' in piece ? piece : { ...fresh, id: newId(), behind, ...(outOf.length ? { outOf } : {}) };
      earlierWords.push(words);
      return words;
    });
    for (const { id } of next) unansweredIds.add(id);
    returned = NEVER;
    drafts.set(place, { text: '', files: [], sent: [...draft.sent, ...next], back: [] });
    const doubtful = next.flatMap((words) => words.outOf ?? []);
    let turn = turns.get(place);
    if (doubtful.length) {
      const asked = (async (last) => (await last) !== false && mayGo(place, next, doubtful))(turn);
      turn = asked;
      turns.set(place, asked);
      void asked.finally(() => turns.get(place) === asked && turns.delete(place));
    }
    for (const words of next) void deliver(place, words, turn);
    changed();
  }
}
