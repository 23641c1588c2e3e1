// A member's friends and requests, and which friends are there right now.
import type { Friendship, OnlineFriend, PeopleActions } from '../../app/shared/people/people-actions.ts';
import { noAccount } from '../actions.ts';
import { mayTell } from '../address-disclosure.ts';
import { type Ground, type Member, Refused } from '../endpoint.ts';
import { friendshipOf } from './relationships.ts';

const PAGE = 50;
const MOST_ONLINE = 100;

const ALL = `SELECT id, username, relationship FROM (
    SELECT iif(asker = ?1, asked, asker) AS other,
      iif(accepted, 'friends', iif(asker = ?1, 'outgoing', 'incoming')) AS relationship
    FROM people_friendships WHERE (asker = ?1 OR asked = ?1) AND NOT aside
  ) JOIN accounts ON id = other`;
const PAGES = `${ALL} ORDER BY CASE relationship WHEN 'incoming' THEN 0 WHEN 'outgoing' THEN 1 ELSE 2 END, username
  LIMIT ${PAGE + 1} OFFSET ?2`;
const FRIENDS = `${ALL} WHERE relationship = 'friends' ORDER BY username`;

export interface Friends {
  list(member: Member, offset: number): Promise<PeopleActions['friendships']['out']>;
  change(member: Member, wanted: PeopleActions['friendship']['in']): void;
  online(member: Member): Promise<PeopleActions['friends-online']['out']>;
}

export function createFriends({ accounts, search, layers, people, membership: { badges }, writing }: Ground): Friends {
  const { presence, preferences, pages, notifications } = layers;

  function activityOf(account: string): OnlineFriend['activity'] {
    if (!preferences.of(account).shareActivity) return [];
    return presence.activity(account).flatMap(({ layer, place }) => {
      const page = pages.known(layer);
      return page && mayTell(page.url) ? [{ place, title: page.title, url: page.url }] : [];
    });
  }
  return {
    async list({ id }, offset) {
      const rows = await search(PAGES, id, offset);
      return {
        items: rows.slice(0, PAGE).map((row) => ({ ...row, ...badges.of(String(row.id)) }) as unknown as Friendship),
        more: rows.length > PAGE,
      };
    },
    change({ id }, { user, operation }) {
      const other = accounts.find(user);
      if (!other || user === id) throw noAccount();
      const { relationships, profiles } = people;
      if (operation === 'request' && relationships.of(id, user) === '') {
        if (profiles.of(other).friendRequests === 'nobody') {
          throw new Refused('Diese Person nimmt gerade keine Freundschaftsanfragen an.', 403);
        }
        writing.pass(id);
      }
      const changed = relationships.change(id, user, operation);
      if (!changed) return;
      const about = changed === 'asked' ? friendshipOf(id, user) : friendshipOf(user, id);
      if (changed === 'accepted') notifications.answered(id, about);
      notifications.add({ account: user, kind: 'friends', actor: id, about });
    },
    async online({ id }) {
      const onlineFriends = (await search(FRIENDS, id)).flatMap((row): OnlineFriend[] => {
        const friend = String(row.id);
        const seen = presence.of(friend);
        return seen
          ? [{ id: friend, username: String(row.username), ...badges.of(friend), presence: seen, activity: [] }]
          : [];
      });
      return {
        items: onlineFriends.slice(0, MOST_ONLINE).map((friend) => ({ ...friend, activity: activityOf(friend.id) })),
        more: onlineFriends.length > MOST_ONLINE,
      };
    },
  };
}
