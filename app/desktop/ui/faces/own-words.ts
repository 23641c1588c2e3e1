// Which messages are one's own. A reconnect may bring a new id, and until then there is none: what was written under
// the earlier ones stays one's own all the same.
import type { AppState } from '../../../shared/app-state.ts';
import type { ChatMessage } from '../../../shared/chat/chat-protocol.ts';

/** Differs when somebody else writes. `selfId` is no part of it: it is missing whenever the connection is. */
export const identityOf = ({ account, chatIdentity, config }: AppState): string =>
  [account?.id ?? '', chatIdentity, config.serverUrl].join('|');

export interface OwnWords {
  take(state: AppState): void;
  /** Changes with every id that is new. */
  readonly revision: number;
  isOwn(message: ChatMessage): boolean;
  /** A guest's id is that of their connection. */
  isSelf(peer: string): boolean;
}

export function createOwnWords(): OwnWords {
  const ids = new Set<string>();
  let identity = '';
  let account: string | undefined;
  let revision = 0;

  return {
    take(state) {
      const next = identityOf(state);
      if (next !== identity) ids.clear();
      identity = next;
      account = state.chatIdentity === 'guest' ? undefined : state.account?.id;
      if (!state.selfId || ids.has(state.selfId)) return;
      ids.add(state.selfId);
      revision++;
    },
    get revision() {
      return revision;
    },
    // Each of an account's connections has an id of its own.
    isOwn: ({ sender, accountId }) => ids.has(sender) || (accountId !== undefined && accountId === account),
    isSelf: (peer) => ids.has(peer.replace('g:', '')),
  };
}
