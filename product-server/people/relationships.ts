// Who is whose friend, who asked for it, and who wants to hear nothing of whom.
import type { FriendshipOperation } from '../../app/shared/people/people-actions.ts';
import type { Relationship } from '../../app/shared/people/profile.ts';
import type { Ground } from '../endpoint.ts';
import { Refused } from '../endpoint.ts';

export interface Relationships {
  /** What the other one is to the reader. */
  of(reader: string, other: string): Relationship;
  areFriends(one: string, other: string): boolean;
  /** Whether one of them has blocked the other. */
  areBlocked(one: string, other: string): boolean;
  /** Gives what changed: the other one is told that they were asked, or accepted. */
  change(member: string, other: string, operation: FriendshipOperation): 'asked' | 'accepted' | undefined;
}

/** What an operation does, by how the two stand now. It is refused where it doesn't fit. */
const EFFECTS: Readonly<
  Record<FriendshipOperation, Readonly<Partial<Record<Relationship, 'ask' | 'befriend' | 'part' | 'nothing'>>>>
> = {
  request: { '': 'ask', incoming: 'befriend', outgoing: 'nothing', friends: 'nothing' },
  accept: { incoming: 'befriend', friends: 'nothing' },
  decline: { incoming: 'part', '': 'nothing' },
  cancel: { outgoing: 'part', '': 'nothing' },
  remove: { friends: 'part', '': 'nothing' },
};

/** What the notifications of a friendship are about. */
export const friendshipOf = (asker: string, asked: string): string => `${asker} ${asked}`;

export function createRelationships({
  database,
  blockedPeople,
}: Pick<Ground, 'database' | 'blockedPeople'>): Relationships {
  const find = database.prepare('SELECT accepted FROM people_friendships WHERE asker = ? AND asked = ?');
  const ask = database.prepare('INSERT INTO people_friendships (asker, asked) VALUES (?, ?)');
  const accept = database.prepare('UPDATE people_friendships SET accepted = 1 WHERE asker = ? AND asked = ?');
  const part = database.prepare(
    'DELETE FROM people_friendships WHERE (asker = ?1 AND asked = ?2) OR (asker = ?2 AND asked = ?1)',
  );

  const relationships: Relationships = {
    of(reader, other) {
      if (relationships.areBlocked(reader, other)) return 'blocked';
      const [mine, theirs] = [find.get(reader, other), find.get(other, reader)];
      if (mine?.accepted || theirs?.accepted) return 'friends';
      if (theirs) return 'incoming';
      return mine ? 'outgoing' : '';
    },
    areFriends: (one, other) => relationships.of(one, other) === 'friends',
    areBlocked: (one, other) => blockedPeople.between(`u:${one}`, `u:${other}`),
    change(member, other, operation) {
      const effect = EFFECTS[operation][relationships.of(member, other)];
      if (effect === undefined) throw new Refused('Das geht gerade nicht. Bitte lade das Profil neu.', 409);
      if (effect === 'ask') ask.run(member, other);
      if (effect === 'befriend') accept.run(other, member);
      if (effect === 'part') part.run(member, other);
      return effect === 'ask' ? 'asked' : effect === 'befriend' ? 'accepted' : undefined;
    },
  };
  return relationships;
}
