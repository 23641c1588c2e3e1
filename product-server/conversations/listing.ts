// What each member has of conversations, and what was said in them.
import type { Conversation, MessageHit } from '../../app/shared/conversations/conversations.ts';
import type { Ground } from '../endpoint.ts';
import { seconds } from '../seconds.ts';
import { small } from '../text-functions.ts';
import { createPeopleIn, MEMBERS } from './people-in.ts';
import type { ConversationRights } from './rights.ts';

/** Somebody may be in thousands of groups: they are looked up page by page, and others are answered in between. */
const PAGE = 100;
/** The most members in all groups together: apps don't read a longer answer. */
const MOST_MEMBERS = 40_000;
const HITS = 50;
/** The most characters of a found message: the list shows no more. */
const HIT_LENGTH = 200;
/** How many characters stand before what was looked for: it has to be seen in a narrow line. */
const BEFORE = 20;

/** Blocked people leave nothing unread: nobody has to open their words to be rid of the mark. */
const UNBLOCKED = 'author NOT IN (SELECT value FROM json_each(?2))';
/** Words that the reader hears: not what somebody blocked says in a group. */
const HEARD = `(type = 'dm' OR ${UNBLOCKED})`;

/**
 * An invitation by somebody whom the reader has blocked is out of sight, as its notification is, until they are heard
 * again.
 */
const BLOCKED_INVITATION = "(status = 'invited' AND owner IN (SELECT value FROM json_each(?2)))";

const pageOfAll = (columns: string, length = PAGE) => `SELECT ${columns}
  FROM conversation_members JOIN conversations AS talk ON talk.id = conversation
  WHERE account = ?1 AND status <> 'waiting' AND NOT ${BLOCKED_INVITATION}
  ORDER BY activity DESC, talk.id LIMIT ${length} OFFSET ?3`;
const ROWS = `SELECT talk.*, (
    SELECT count(*) FROM conversation_messages AS message
      WHERE status = 'active' AND message.conversation = talk.id AND sequence > read AND author <> ?1 AND ${UNBLOCKED}
  ) AS unread
  FROM (${pageOfAll('talk.id, type, name, owner, activity, status, muted, read')}) AS talk
  ORDER BY activity DESC, id`;
/** Asks for the members of one conversation more: what arrives between the two queries moves the last one down. */
const MEMBERS_OF_ROWS = `${MEMBERS} WHERE conversation IN (${pageOfAll('talk.id', PAGE + 1)}) ORDER BY number`;

const FOUND = `SELECT message.id, message.conversation, author, username,
    substr(body, max(1, instr(words, ?3) - ${BEFORE}), ${HIT_LENGTH}) AS body, instr(words, ?3) > ${BEFORE + 1} AS late
  FROM conversation_members AS mine JOIN conversations ON conversations.id = mine.conversation
  JOIN conversation_messages AS message ON message.conversation = mine.conversation
  JOIN accounts ON accounts.id = author
  WHERE mine.account = ?1 AND mine.status = 'active' AND ${HEARD} AND instr(words, ?3) > 0
  ORDER BY message.number DESC LIMIT ${HITS + 1} OFFSET ?4`;

/** The text begins with a whole word where it has one in time. */
const goingOn = (text: string) => `… ${text.replace(new RegExp(`^\\S{0,${BEFORE - 1}}\\s+`), '')}`;

export function createListing(ground: Ground, rights: ConversationRights) {
  const { pause, read, scan } = ground;
  const { membersIn, headOf } = createPeopleIn(ground);
  const silenced = (account: string) => JSON.stringify([...rights.silenced(account)]);
  async function pageOf(account: string, offset: number): Promise<Conversation[]> {
    const page = [account, silenced(account), offset] as const;
    // Asked together, they reach the reading thread in one message: that costs more than the queries.
    const [rows, people] = await Promise.all([read(ROWS, ...page), read(MEMBERS_OF_ROWS, ...page)]);
    const members = Map.groupBy(people, ({ conversation }) => conversation);
    return rows.map((row) => ({
      ...headOf(row),
      members: membersIn(members.get(row.id ?? null) ?? [], account),
      status: row.status === 'invited' ? 'invited' : 'active',
      unread: Number(row.unread),
      activity: seconds(row.activity),
    }));
  }
  return {
    /** The latest conversations come first. */
    async all(account: string): Promise<Conversation[]> {
      // A conversation in which somebody writes meanwhile may come twice.
      const all = new Map<string, Conversation>();
      let members = 0;
      for (let offset = 0; ; offset += PAGE) {
        const page = await pageOf(account, offset);
        for (const talk of page) {
          all.set(talk.id, talk);
          members += talk.members.length;
        }
        if (page.length < PAGE || members > MOST_MEMBERS) return [...all.values()];
        await pause();
      }
    },
    async search(account: string, query: string, offset: number) {
      const words = small(query.trim());
      const rows = words ? await scan(FOUND, account, silenced(account), words, offset) : [];
      const items = rows.slice(0, HITS).map(({ author, late, body, ...hit }) => ({
        ...hit,
        body: late ? goingOn(String(body)) : body,
        ...ground.membership.badges.of(String(author)),
      }));
      return { items: items as unknown as MessageHit[], more: rows.length > HITS };
    },
  };
}
