// A comment whose answer was lost may be published, and its words still lie among the drafts. So they keep the request
// that sent them: published once more from there, from whatever window, it is that request again, and the server
// answers with the comment that it has.
import { fieldsOf, isRecord } from '../../shared/is-record.ts';
import { isServerId } from '../../shared/server-ids.ts';
import type { DraftVault } from './draft-vault.ts';

type Fields = Readonly<Record<string, unknown>>;

/** How many requests are remembered. A window may go on writing in as many drafts. */
const REMEMBERED = 50;

export interface LostComments {
  /** Gives the request to send: if the same words were sent before, it is that earlier one again. */
  sent(owner: string, draft: string, request: Fields): Fields;
  /** A draft as it is to be stored, whatever its window knows. */
  noted(key: string, value: unknown): unknown;
  /** Drops all of them after a deletion: the same words, written again as the old request, would stay away. */
  forget(owner: string): void;
}

const requestIn = (value: unknown): Fields => fieldsOf(fieldsOf(value).comment);
/** The draft holds the words of this request, so it has done its work as well. */
export const isSentBy = (value: unknown, { requestId }: Fields): boolean =>
  isServerId(requestId) && requestIn(value).requestId === requestId;

export function createLostComments(vault: Pick<DraftVault, 'list' | 'write'>): LostComments {
  /** The lost requests, by the beginnings of their drafts' keys: a draft may be stored only after its request. */
  let requests: readonly (readonly [beginning: string, request: Fields])[] = [];

  function noted(key: string, value: unknown): unknown {
    const [, comment] = requests.find(([beginning]) => key.startsWith(beginning)) ?? [];
    return comment && isRecord(value) ? { ...value, comment } : value;
  }

  return {
    sent(owner, draft, request) {
      const { action, content, parent, body, requestId } = request;
      if (action !== 'comment' || !isServerId(requestId)) return request;
      const drafts = vault.list(owner);
      const before = drafts.find(({ value }) => {
        const lost = requestIn(value);
        const isSame = lost.content === content && String(fieldsOf(value).text).trim() === String(body).trim();
        // The drafts don't say whom it answered. Anyone who chooses somebody else there means another comment.
        return isSame && (parent === null || lost.parent === parent);
      });
      const comment = { content, parent, requestId, ...requestIn(before?.value) };
      const others = requests.filter(([beginning]) => beginning !== draft);
      requests = [...others, [draft, comment] as const].slice(-REMEMBERED);
      for (const { key, value } of drafts)
        if (key.startsWith(draft)) vault.write(owner, { key, value: noted(key, value) });
      return { ...request, requestId: comment.requestId };
    },
    noted,
    forget(owner) {
      requests = [];
      for (const { key, value } of vault.list(owner)) {
        if (!isRecord(value) || !value.comment) continue;
        const { comment: _, ...rest } = value;
        vault.write(owner, { key, value: rest });
      }
    },
  };
}
