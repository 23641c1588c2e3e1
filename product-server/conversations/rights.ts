// Who may see, write and lead what in conversations: everything that hands something out asks here.
import type { Text } from '../../app/shared/texts/sources.ts';
import { type Ground, Refused } from '../endpoint.ts';
import type { StoredFile } from '../layers/files.ts';
import type { Consent } from './consent.ts';

/** A conversation, and what one of its members is in it. */
export interface Place {
  readonly id: string;
  readonly type: 'dm' | 'group';
  readonly name: string;
  readonly owner: string | null;
  /** The place of the newest message. */
  readonly last: number;
  /** How many of its messages are deleted. */
  readonly erased: number;
  readonly status: 'active' | 'invited';
  readonly muted: boolean;
}

export interface ConversationRights {
  /** A conversation that the account isn't in is answered like one that doesn't exist. */
  member(conversation: string, account: string): Place;
  /** Refuses people who are only invited: they see who is there, and nothing of what is said. */
  active(conversation: string, account: string): Place;
  /** People may always answer somebody who wrote to them. */
  canMessage(from: string, to: string): boolean;
  /** Refuses those who may not write, and tells them what is their own doing. */
  checkMessage(from: string, to: string): void;
  checkInvite(from: string, to: string): void;
  /** Whose words in groups are hidden from this reader. */
  silenced(reader: string): ReadonlySet<string>;
  maySeeFile(file: StoredFile, reader: string | undefined): boolean;
}

/** Two people have one private conversation. */
export const pairOf = (one: string, other: string): string => [one, other].toSorted().join(' ');

export function createRights(
  { database, blockedPeople }: Pick<Ground, 'database' | 'blockedPeople'>,
  consent: Consent,
): ConversationRights {
  const find = database.prepare(
    `SELECT id, type, name, owner, last, erased, status, muted FROM conversation_members JOIN conversations ON id = conversation
      WHERE account = ? AND conversation = ? AND status <> 'waiting'`,
  );
  const wrote = database.prepare(
    `SELECT 1 FROM conversations JOIN conversation_messages ON conversation = conversations.id
      WHERE pair = ? AND author = ? LIMIT 1`,
  );
  const authorOf = database.prepare('SELECT author FROM conversation_messages WHERE id = ?');

  function look(conversation: string, account: string): Place | undefined {
    const row = find.get(account, conversation);
    return row && ({ ...row, muted: row.muted === 1 } as unknown as Place);
  }
  const isBlocked = (one: string, other: string) => blockedPeople.between(`u:${one}`, `u:${other}`);
  const refusal = (from: string, to: string, otherwise: Text) =>
    new Refused(
      rights.silenced(from).has(to) ? 'Du hast diese Person blockiert. In ihrem Profil hebst du das auf.' : otherwise,
      403,
    );

  const rights: ConversationRights = {
    member(conversation, account) {
      const place = look(conversation, account);
      if (!place) throw new Refused('Diese Unterhaltung ist nicht verfügbar.', 404);
      return place;
    },
    active(conversation, account) {
      const place = rights.member(conversation, account);
      if (place.status !== 'active') throw new Refused('Nimm zuerst die Einladung an.', 403);
      return place;
    },
    canMessage: (from, to) =>
      from !== to &&
      !isBlocked(from, to) &&
      (consent.mayWrite(from, to) || wrote.get(pairOf(from, to), to) !== undefined),
    checkMessage(from, to) {
      if (!rights.canMessage(from, to))
        throw refusal(from, to, 'Diese Person nimmt gerade keine privaten Nachrichten an.');
    },
    checkInvite(from, to) {
      if (!isBlocked(from, to) && consent.mayInvite(from, to)) return;
      throw refusal(from, to, 'Diese Person nimmt gerade keine Einladungen an.');
    },
    silenced: (reader) => new Set(blockedPeople.of(`u:${reader}`).map((person) => person.slice(2))),
    maySeeFile({ owner, conversation, message }, reader) {
      const place = conversation && reader ? look(conversation, reader) : undefined;
      if (!reader || place?.status !== 'active') return false;
      if (message === null) return owner === reader;
      const author = String(authorOf.get(message)?.author);
      return place.type === 'dm' || !rights.silenced(reader).has(author);
    },
  };
  return rights;
}
