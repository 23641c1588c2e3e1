// What can be asked of the Second Layer by people who publish there. `submission.ts` has the limits.
import type { Traits } from '../action-traits.ts';

/** A post that is sent again with the same `requestId` is published once. */
export interface Submission {
  readonly layer: string;
  readonly title: string;
  readonly body: string;
  /** Counts for reviews alone. */
  readonly rating: number;
  /** An empty quote removes that of an edited post. */
  readonly quote?: string;
  readonly requestId: string;
  readonly draftId: string;
  /** Pictures and films of the same layer. */
  readonly attachments: readonly string[];
  /** The author's own uploads for this draft. */
  readonly draftFiles: readonly string[];
}

export interface ItemChange extends Submission {
  readonly id: string;
  /** The item's `edited`, as far as its author knows: if it has changed since, the edit is refused with 409. */
  readonly since?: number;
}

/** Names the item. `repeated` says that the request was carried out before, and nothing has changed now. */
export interface PublishedItem {
  readonly id: string;
  readonly repeated?: true;
}

export interface WritingActions {
  publish: { in: Submission & { readonly type: 'post' }; out: PublishedItem };
  edit: { in: ItemChange; out: PublishedItem };
  /** Deletes an item with its comments and files. */
  delete: { in: { readonly id: string }; out: object };
  'draft-media-discard': { in: { readonly draftId: string; readonly files: readonly string[] }; out: object };
}

export const WRITING_ACTIONS = {
  publish: { for: 'member', openly: true, writes: true },
  edit: { for: 'member', openly: true, writes: true },
  delete: { for: 'member', openly: true },
  'draft-media-discard': { for: 'member' },
} satisfies Traits<WritingActions>;
