// What a "⋯" menu is about, and what the reader may do with it.

import { t } from '../../../page/texts.ts';
import { isIdOf, SHARE_KINDS } from '../../../shared/addresses/share-target.ts';
import type { AppState } from '../../../shared/app-state.ts';
import type { ChatMessage } from '../../../shared/chat/chat-protocol.ts';
import { UserError } from '../../../shared/user-error.ts';
import { readerOf } from '../ground/state.ts';

export const CONTENT_KINDS = [...SHARE_KINDS, 'private-chat'] as const;
export type ContentKind = (typeof CONTENT_KINDS)[number];

export interface ContentTarget {
  readonly kind: ContentKind;
  readonly id: string;
  /** Everybody may see it; an `audience` says it more exactly. */
  readonly public?: boolean;
  readonly audience?: string;
  /** Said among some people only. */
  readonly private?: boolean;
  readonly conversationId?: string;
  readonly groupId?: string;
  /** Takes it away, and refreshes what shows it. */
  readonly onDelete?: (() => Promise<unknown>) | undefined;
  readonly canDelete?: boolean;
  /** The German name of the deletion, where that of the kind doesn't fit. */
  readonly deleteLabel?: string;
  readonly canReport?: boolean;
  /** A guest wrote it, under this id. */
  readonly guestOwn?: boolean;
  readonly ownerSender?: string;
  readonly deleted?: boolean;
}

type Reader = Pick<AppState, 'account' | 'anonymous' | 'selfId' | 'config'>;

/** Changes with everything that changes what somebody may do. Guests take back only what they said on this connection. */
export const readerKey = (state: Reader | undefined): string =>
  state ? [readerOf(state), state.account ? '' : state.selfId].join('|') : '';

export const isTarget = ({ kind, id }: Pick<ContentTarget, 'kind' | 'id'>): boolean =>
  CONTENT_KINDS.includes(kind) && typeof id === 'string' && isIdOf(kind, id);

export function checkTarget(kind: ContentKind, id: string): void {
  if (!isTarget({ kind, id })) throw UserError.of(t('Dieses öffentliche Ziel ist nicht verfügbar.'));
}

const AMONG_SOME = ['private', 'group', 'conversation'];

export function isPublic(target: ContentTarget): boolean {
  const { kind, audience = '', conversationId, groupId } = target;
  if (kind === 'private-chat' || target.private || conversationId || groupId || AMONG_SOME.includes(audience))
    return false;
  return audience ? audience === 'public' : target.public === true;
}

/** Guests can take back what they said in public chats; everything else has an account behind it. */
function mayDelete(state: Reader | undefined, { kind, guestOwn, ownerSender }: ContentTarget): boolean {
  if (!state || state.anonymous) return false;
  return (
    Boolean(state.account) || (kind === 'chat' && guestOwn === true && !!ownerSender && ownerSender === state.selfId)
  );
}

export const isDeletable = (state: Reader | undefined, target: ContentTarget): boolean =>
  target.canDelete === true && target.onDelete !== undefined && mayDelete(state, target);

/** A public message is the reader's own if their account wrote it, or the guest as whom they chat. */
export function ownMessage(
  state: Reader | undefined,
  { sender, accountId, guestId, ownerProof = '' }: ChatMessage,
): Pick<ContentTarget, 'canDelete' | 'guestOwn' | 'ownerSender'> {
  const { account, selfId } = state ?? {};
  const proven = /^[0-9a-f]{64}$/.test(ownerProof) && sender === selfId && guestId === `g:${selfId}`;
  const guestOwn = !accountId && proven;
  return { guestOwn, ownerSender: sender, canDelete: guestOwn || (!!account && accountId === account.id) };
}
