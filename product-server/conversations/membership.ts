// Who is in which conversation: how they begin, fill and empty.
import type { ConversationOperation } from '../../app/shared/conversations/conversation-actions.ts';
import { noAccount } from '../actions.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { openIdempotencyKeys } from '../idempotency.ts';
import { inTransaction } from '../migrations.ts';
import { newId } from '../new-id.ts';
import { type ConversationRights, type Place, pairOf } from './rights.ts';

const MOST_MEMBERS = 100;
/**
 * The most unanswered invitations by one person to one other: anyone who got more couldn't find their conversations any
 * more.
 */
const MOST_INVITATIONS = 20;

export interface Memberships {
  /** Gives the same conversation, whoever of the two asks, and however often. */
  withPerson(account: string, username: string): string;
  /** If the same request comes again, it is one group, called as it was last. */
  group(account: string, name: string, request?: string): string;
  manage(account: string, conversation: string, wish: ConversationOperation): void;
  /** The account is about to go, and its words with it. */
  forget(account: string): void;
}

export function createMemberships(
  {
    database,
    accounts,
    layers: { notifications },
    writing,
  }: Pick<Ground, 'database' | 'accounts' | 'layers' | 'writing'>,
  rights: ConversationRights,
  latestActivity: () => number,
): Memberships {
  const madeBefore = openIdempotencyKeys(database);
  const byPair = database.prepare('SELECT id FROM conversations WHERE pair = ?');
  const begin = database.prepare(
    'INSERT INTO conversations (id, type, name, owner, pair, activity) VALUES (?, ?, ?, ?, ?, ?)',
  );
  const join = database.prepare('INSERT INTO conversation_members (conversation, account, status) VALUES (?, ?, ?)');
  const show = database.prepare(
    "UPDATE conversation_members SET status = 'active' WHERE conversation = ? AND account = ? AND status = 'waiting'",
  );
  /** The newest member stands last; what was said before isn't news. */
  const accept = database.prepare(
    `UPDATE conversation_members SET status = 'active', read = ?,
      number = (SELECT max(number) + 1 FROM conversation_members) WHERE conversation = ? AND account = ?`,
  );
  const mute = database.prepare('UPDATE conversation_members SET muted = ? WHERE conversation = ? AND account = ?');
  const statusOf = database.prepare('SELECT status FROM conversation_members WHERE conversation = ? AND account = ?');
  const count = database.prepare('SELECT count(*) AS count FROM conversation_members WHERE conversation = ?');
  const unanswered = database.prepare(
    `SELECT count(*) AS count FROM conversation_members JOIN conversations ON id = conversation
      WHERE account = ? AND status = 'invited' AND owner = ?`,
  );
  const rename = database.prepare('UPDATE conversations SET name = ? WHERE id = ?');
  const renameOwn = database.prepare('UPDATE conversations SET name = ? WHERE id = ? AND owner = ?');
  const lead = database.prepare('UPDATE conversations SET owner = ? WHERE id = ?');
  const leave = database.prepare('DELETE FROM conversation_members WHERE conversation = ? AND account = ?');
  const longest = database.prepare(
    "SELECT account FROM conversation_members WHERE conversation = ? AND status = 'active' ORDER BY number LIMIT 1",
  );
  const end = database.prepare('DELETE FROM conversations WHERE id = ?');
  const findAllOf = database.prepare(
    'SELECT id, owner, type FROM conversations JOIN conversation_members ON id = conversation WHERE account = ?',
  );
  const unpair = database.prepare('UPDATE conversations SET pair = NULL WHERE id = ?');
  const silence = database.prepare(
    "UPDATE conversation_messages SET author = NULL, body = '', words = '' WHERE author = ?",
  );

  function find(username: string): string {
    // A copied name may bring a blank along.
    const account = accounts.named(username.trim());
    if (!account) throw noAccount();
    return account.id;
  }
  function remove({ id, owner }: Pick<Place, 'id' | 'owner'>, account: string): void {
    leave.run(id, account);
    notifications.forgetTalk(account, id);
    const next = longest.get(id)?.account;
    if (next === undefined) end.run(id);
    else if (owner === account) lead.run(String(next), id);
  }
  function invite(id: string, inviter: string, account: string): void {
    const before = statusOf.get(id, account)?.status;
    if (before === 'active') throw new Refused('Diese Person ist schon Mitglied.', 409);
    if (before) return;
    rights.checkInvite(inviter, account);
    if (Number(unanswered.get(account, inviter)?.count) >= MOST_INVITATIONS) {
      throw new Refused('Diese Person nimmt gerade keine Einladungen an.', 403);
    }
    writing.pass(inviter);
    if (Number(count.get(id)?.count) >= MOST_MEMBERS) throw new Refused('Die Gruppe hat schon 100 Mitglieder.', 409);
    join.run(id, account, 'invited');
    notifications.add({ account, kind: 'invitations', actor: inviter, conversation: id });
  }
  /** What only the group's leader may do. */
  function led({ id, type, owner }: Place, account: string, wish: ConversationOperation): void {
    // This may come again after a lost answer: the other one leads already, or has been removed already.
    if (wish.operation === 'transfer' && find(wish.username) === owner) return;
    if (type !== 'group' || owner !== account) throw new Refused('Das kann nur die Gruppenleitung.', 403);
    if (wish.operation === 'rename') return void rename.run(wish.name.trim(), id);
    if (!('username' in wish)) return;
    const other = find(wish.username);
    if (wish.operation === 'invite') return void invite(id, account, other);
    const status = statusOf.get(id, other)?.status;
    if (wish.operation === 'remove' && !status) return;
    if (other === account || (wish.operation === 'transfer' && status !== 'active')) {
      throw new Refused('Diese Person ist kein Mitglied.', 409);
    }
    if (wish.operation === 'remove') remove({ id, owner }, other);
    else lead.run(other, id);
  }

  return {
    withPerson(account, username) {
      const other = find(username);
      if (other === account) throw noAccount();
      rights.checkMessage(account, other);
      const pair = pairOf(account, other);
      return inTransaction(database, () => {
        const before = byPair.get(pair);
        const id = before ? String(before.id) : newId();
        if (!before) {
          begin.run(id, 'dm', '', null, pair, latestActivity());
          for (const one of [account, other]) join.run(id, one, 'waiting');
        }
        show.run(id, account);
        return id;
      });
    },
    group(account, name, request) {
      const made = madeBefore.by(account, request);
      if (made !== undefined) {
        if (!madeBefore.isSame(account, request, name)) renameOwn.run(name.trim(), made, account);
        madeBefore.remember(account, request, made, name);
        return made;
      }
      writing.pass(account);
      const id = newId();
      inTransaction(database, () => {
        madeBefore.remember(account, request, id, name);
        begin.run(id, 'group', name.trim(), account, null, latestActivity());
        join.run(id, account, 'active');
      });
      return id;
    },
    manage(account, conversation, wish) {
      const place = rights.member(conversation, account);
      const { id, type, last, status } = place;
      inTransaction(database, () => {
        switch (wish.operation) {
          case 'accept':
            if (status !== 'invited') return;
            accept.run(last, id, account);
            notifications.readTalk(account, id, last);
            return;
          case 'decline':
            if (status !== 'invited') throw new Refused('Du bist schon Mitglied.', 409);
            return remove(place, account);
          case 'leave':
            rights.active(conversation, account);
            if (type !== 'group') throw new Refused('Nur Gruppen lassen sich verlassen.', 409);
            return remove(place, account);
          case 'mute':
            rights.active(conversation, account);
            return void mute.run(Number(wish.value), id, account);
          default:
            return led(place, account, wish);
        }
      });
    },
    forget(account) {
      silence.run(account);
      for (const row of findAllOf.all(account)) {
        const [id, owner] = [String(row.id), row.owner === null ? null : String(row.owner)];
        unpair.run(id);
        remove({ id, owner }, account);
      }
    },
  };
}
