// The unsent words of each chat. The draft cache is the only memory: a room that comes back finds its words there.
import type { WordsDrafts } from '../../../page/kit/unsent-words.ts';
import type { DraftOfRequest, Requests } from '../../../shared/requests.ts';
import {
  asValue,
  type DeliveryState,
  isBlank,
  joinedWith,
  type SentWords,
  updatedDraft,
  type WordsDraft,
  wordsIn,
} from '../../../shared/workspace/words-draft.ts';
import { request } from '../ground/bridge.ts';
import type { DraftCache } from '../ground/draft-cache.ts';
import { appState } from '../ground/state.ts';

/** The place of a room, to which its saved draft leads back. */
export interface RoomPlace {
  readonly url: string;
  readonly scope: 'page' | 'site';
}

function fateOf(id: string): DeliveryState {
  const { underWay = [], gone = [] } = appState()?.sending ?? {};
  return gone.includes(id) ? 'gone' : underWay.includes(id) ? 'under way' : undefined;
}

export interface ChatDrafts extends WordsDrafts {
  /** The draft that goes along with words. It follows what becomes of them, whatever window is there by then. */
  of(place: string, words: SentWords): DraftOfRequest;
}

/** The title is stored data, and the same in every language. `more` is what else belongs to a draft. */
export function createChatDrafts(
  cache: Pick<DraftCache, 'get' | 'catchUp' | 'set' | 'remove'>,
  title: string,
  keyOf: (place: string) => string,
  more: (place: string, draft: WordsDraft) => object | undefined = () => undefined,
  tell: (words: Requests['words-arrived']['in']) => unknown = (words) =>
    request('words-arrived', words).catch(() => {}),
): ChatDrafts {
  const get = (place: string) => wordsIn(cache.get(keyOf(place)));
  const stored = (place: string, draft: WordsDraft) => ({ ...asValue(draft), title, ...more(place, draft) });
  return {
    get,
    set(place, draft) {
      if (isBlank(draft)) cache.remove(keyOf(place));
      else cache.set(keyOf(place), stored(place, draft));
    },
    catchUp: (place) =>
      cache.catchUp(keyOf(place), (theirs, known, value) => {
        const ours = wordsIn(value);
        // What had come back to the field when somebody typed here is no longer among the sent words.
        const stateThen = (id: string) =>
          ours.sent.some((words) => words.id === id) ? 'under way' : fateOf(id) === 'gone' ? 'gone' : undefined;
        return stored(place, joinedWith(wordsIn(theirs), updatedDraft(wordsIn(known), stateThen), ours));
      }),
    fateOf,
    arrived: (place, ids) => void tell({ key: keyOf(place), ids }),
    of: (place, { id }) => ({ key: keyOf(place), id, value: cache.get(keyOf(place)) }),
  };
}
