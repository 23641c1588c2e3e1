// What windows send has left their fields, and the window may be gone before the answer is there: closed, moved, or
// signed out. So a request names its draft, and here the draft follows what becomes of the words.
//
//   request('send-message', { text, room, draft: { key, id, value } })     a chat's words: see `words-draft.ts`
//   request('layer-request', { action: 'comment', …, draft: { key } })     an editor's: it has done its work, once it
//                                                                          is accepted
import { fieldsOf, isRecord } from '../../shared/is-record.ts';
import type { DraftOfRequest } from '../../shared/requests.ts';
import { isServerId } from '../../shared/server-ids.ts';
import {
  asValue,
  type SendingState,
  updatedDraft,
  valueWithoutGone,
  type WordsDraft,
  wordsIn,
} from '../../shared/workspace/words-draft.ts';
import type { CallHandler } from '../windows/gate.ts';
import { type Failure, type HandlersOf, unchecked } from '../windows/handlers.ts';
import { createDraftRequests } from './draft-requests.ts';
import type { DraftVault } from './draft-vault.ts';
import { createLostComments, isSentBy } from './lost-comments.ts';

/** How many sent words are remembered. Windows learn of them with the next push, and may save them until then. */
const REMEMBERED = 50;

export interface SentWords {
  readonly requests: HandlersOf<'drafts' | 'save-draft' | 'words-arrived'>;
  state(): { readonly sending: SendingState };
  /** Drafts with words that came back, as they stand in their fields now. */
  returned(): ReadonlyMap<string, WordsDraft>;
  /** Notes that these words stand in their chat after all. */
  arrived(key: string, ids: readonly string[]): void;
  /** Makes the same calls, and lets the drafts that they name follow what becomes of the words. */
  follow(call: CallHandler): CallHandler;
}

type Fields = Readonly<Record<string, unknown>>;

const draftIn = (value: unknown): DraftOfRequest | undefined =>
  isRecord(value) && isRecord(value.draft) && typeof value.draft.key === 'string' && value.draft.key
    ? (value.draft as unknown as DraftOfRequest)
    : undefined;
const isAccepted = (reply: unknown) => isRecord(reply) && reply.ok === true;

export function createSentWords(vault: DraftVault, profile: () => string, push: () => void): SentWords {
  const lostComments = createLostComments(vault);
  const underWay = new Map<string, Promise<unknown>>();
  let deliveredIds: readonly string[] = [];
  /** The beginnings of drafts whose texts are published. */
  let publishedDrafts: readonly string[] = [];
  /** The answer to what was sent last, by draft, unless that has gone. */
  const lastReplies = new Map<string, Promise<unknown>>();
  /** The profile whose drafts stand below: those of which something was sent. */
  let sentOf = '';
  const sentDrafts = new Map<string, WordsDraft>();

  const fateOf = (id: string) =>
    underWay.has(id) ? 'under way' : deliveredIds.includes(id) ? ('gone' as const) : undefined;
  const isUnsent = ({ sent: words, back }: WordsDraft) =>
    back.length > 0 || words.some(({ id, heldUntil = 0 }) => !underWay.has(id) && heldUntil < Date.now());

  function note(key: string, value: unknown): void {
    if (sentOf !== profile()) sentDrafts.clear();
    sentOf = profile();
    const draft = wordsIn(value);
    if (draft.sent.length || draft.back.length) sentDrafts.set(key, draft);
    else sentDrafts.delete(key);
  }
  function keep(owner: string, key: string, value: unknown): void {
    // A window that closes in this moment saves once more what stands in it.
    const isPublished = publishedDrafts.some((beginning) => key.startsWith(beginning));
    const now = isPublished ? null : valueWithoutGone(value, deliveredIds);
    if (owner === profile()) note(key, now);
    vault.write(owner, { key, value: lostComments.noted(key, now) });
  }
  const unsent = (): readonly string[] =>
    sentOf === profile() ? [...sentDrafts].flatMap(([key, draft]) => (isUnsent(draft) ? [key] : [])) : [];
  /** Pushes only if other drafts are unsent now: most of what is saved while somebody types changes nothing there. */
  async function telling<Reply>(work: () => Reply): Promise<Awaited<Reply>> {
    const before = unsent().join();
    const reply = await work();
    if (unsent().join() !== before) push();
    return reply;
  }
  /** Does something to drafts for which nobody waits: without a safe place there are none to follow. */
  function quietly(work: () => void): void {
    try {
      work();
    } catch {
      // The window keeps its words, and saves them again.
    }
  }

  const drafts = createDraftRequests(
    { list: vault.list, ended: vault.ended, write: (owner, { key, value }) => keep(owner, String(key), value) },
    profile,
  );

  /** Drops words from their draft, because they stand in their chat. */
  function forget(owner: string, key: string, ids: readonly string[]): void {
    deliveredIds = [...deliveredIds, ...ids.filter((id) => !deliveredIds.includes(id))].slice(-REMEMBERED);
    const known = owner === profile() ? sentDrafts.get(key) : undefined;
    if (known) note(key, valueWithoutGone(asValue(known), deliveredIds));
    quietly(() => {
      const draft = vault.read(owner, key);
      if (draft) keep(owner, key, draft.value);
    });
  }

  function arrived(key: string, ids: readonly string[]): void {
    forget(profile(), key, ids);
    push();
  }

  function deliver({ key, id = '', value }: DraftOfRequest, run: () => unknown): unknown {
    // Two windows took up the same draft.
    if (underWay.has(id)) return underWay.get(id);
    if (deliveredIds.includes(id)) return { ok: true };
    const owner = profile();
    const draftOfOwner = `${owner} ${key}`;
    // The draft is kept first, in case the app ends before the answer is there.
    if (value !== undefined) quietly(() => keep(owner, key, value));
    // Refused words must not arrive after the next ones, which may have left their window before it heard of that.
    const { sent } = wordsIn(value);
    const place = sent.findIndex((words) => words.id === id);
    const overtakes = () => sent.some((words, index) => index < place && fateOf(words.id) === undefined);
    // By their turn, the refused ones may be under way once more, behind these.
    const overtook = overtakes();
    const answer = (async () => {
      const before = await lastReplies.get(draftOfOwner);
      if (overtook || overtakes()) return before === undefined || isAccepted(before) ? { ok: false } : before;
      // And nobody's go out in the name of another.
      return profile() === owner ? run() : ({ ok: false } satisfies Failure);
    })();
    const reply = answer.then(
      (said) => said,
      () => ({ ok: false }),
    );
    underWay.set(id, answer);
    lastReplies.set(draftOfOwner, reply);
    push();
    void reply.then((said) => {
      underWay.delete(id);
      if (isAccepted(said)) {
        if (lastReplies.get(draftOfOwner) === reply) lastReplies.delete(draftOfOwner);
        forget(owner, key, [id]);
      }
      push();
    });
    return answer;
  }

  async function finish({ key }: DraftOfRequest, words: Fields, run: (words: Fields) => unknown): Promise<unknown> {
    const owner = profile();
    let request = words;
    quietly(() => {
      request = lostComments.sent(owner, key, words);
    });
    const answer = await run(request);
    // If the server had this request before, it may have been with other words.
    if (isAccepted(answer) && !(isRecord(answer) && (answer.repeated === true || answer.canceled === true))) {
      if (key.endsWith(':')) publishedDrafts = [...publishedDrafts, key].slice(-REMEMBERED);
      quietly(() => {
        for (const draft of vault.list(owner))
          if (draft.key === key || (key.endsWith(':') && draft.key.startsWith(key)) || isSentBy(draft.value, request))
            keep(owner, draft.key, null);
      });
    }
    return answer;
  }

  return {
    requests: {
      drafts: {
        check: drafts.drafts.check,
        run: (...given) =>
          telling(async () => {
            const reply = await drafts.drafts.run(...given);
            if (reply.ok) for (const { key, value } of reply.items) note(key, value);
            return reply;
          }),
      },
      'save-draft': {
        check: drafts['save-draft'].check,
        run: (...given) => telling(() => drafts['save-draft'].run(...given)),
      },
      'words-arrived': unchecked((value) => {
        const { key, ids } = fieldsOf(value);
        if (typeof key !== 'string' || !Array.isArray(ids) || !ids.every(isServerId)) return { ok: false };
        arrived(key, ids);
        return { ok: true };
      }),
    },
    state: () => ({
      sending: {
        underWay: [...underWay.keys()],
        gone: deliveredIds,
        unsent: unsent(),
      },
    }),
    returned() {
      const all = sentOf === profile() ? [...sentDrafts] : [];
      const now = all.map(([key, draft]) => [key, updatedDraft(draft, fateOf)] as const);
      return new Map(now.filter(([, { back }]) => back.length));
    },
    arrived,
    follow: (call) => (name, value, from) => {
      if (fieldsOf(value).action === 'comment-delete') quietly(() => lostComments.forget(profile()));
      const draft = draftIn(value);
      if (!draft) return call(name, value, from);
      const { draft: _, ...words } = value as Fields;
      const run = (request = words) => call(name, request, from);
      return isServerId(draft.id) ? deliver(draft, run) : finish(draft, words, run);
    },
  };
}
