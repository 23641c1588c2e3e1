// Who is in a conversation, as its members see them.
import type { ConversationHead, ConversationMember } from '../../app/shared/conversations/conversations.ts';
import type { Ground } from '../endpoint.ts';
import type { Rows } from '../read-thread.ts';

type Head = Pick<ConversationHead, 'id' | 'type' | 'name' | 'owner'>;

export interface PeopleIn {
  /** Reads rows of `MEMBERS` as this reader may see them. */
  membersIn(rows: Rows, reader: string): ConversationMember[];
  /** A private conversation has no name: the one here is for when nobody else is left in it. */
  headOf(row: Readonly<Record<string, unknown>>): ConversationHead;
}

/** Somebody who has yet to hear of a private conversation is in it for the other one. */
export const MEMBERS = `SELECT conversation, account, username, status FROM conversation_members
  JOIN accounts ON accounts.id = account`;

export function createPeopleIn({
  blockedPeople,
  layers: { presence },
  membership: { badges },
}: Pick<Ground, 'blockedPeople' | 'layers' | 'membership'>): PeopleIn {
  const presenceFor = (account: string, reader: string) => {
    const there = presence.of(account);
    return there && !blockedPeople.between(`u:${account}`, `u:${reader}`) ? { presence: there } : {};
  };
  return {
    membersIn: (rows, reader) =>
      rows.map((row) => ({
        user: String(row.account),
        username: String(row.username),
        ...badges.of(String(row.account)),
        status: row.status === 'invited' ? 'invited' : 'active',
        ...presenceFor(String(row.account), reader),
      })),
    headOf: (row) => {
      const { id, type, name, owner } = row as unknown as Head;
      return {
        id,
        type,
        name: type === 'dm' ? 'Gelöschtes Konto' : name,
        muted: Boolean(row.muted),
        owner: owner ?? '',
      };
    },
  };
}
