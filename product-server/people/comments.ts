// What people say to each other's profile posts.
import type { PeopleActions } from '../../app/shared/people/people-actions.ts';
import { BLOCKED } from '../chat/blocked-people.ts';
import { type Ground, type Member, Refused } from '../endpoint.ts';
import { createdAbout, openIdempotencyKeys } from '../idempotency.ts';
import { inTransaction } from '../migrations.ts';
import { newId } from '../new-id.ts';
import { refuseOutdated } from '../refuse-outdated.ts';
import { seconds } from '../seconds.ts';
import { noteOnceWritable } from '../writable.ts';
import type { PeopleRights } from './rights.ts';

const PAGE = 50;
const commentGone = () => new Refused('Dieser Kommentar ist nicht mehr da.', 404);

export interface ProfileComments {
  /** In a preview, the post's author also sees what others read of somebody whom they have blocked. */
  of(
    post: string,
    offset: number,
    reader: string | undefined,
    preview?: boolean,
  ): Promise<PeopleActions['profile-comments']['out']>;
  add(comment: PeopleActions['profile-comment']['in'], member: Member): string;
  change(id: string, body: string, member: Member, since?: string): void;
  /** The comment's author may remove it, and the post's. Tells whether it was still there. */
  remove(id: string, member: Member): boolean;
}

const LIST = `SELECT said.*, username FROM people_comments AS said JOIN accounts ON accounts.id = author
  WHERE post = ?2 AND author NOT IN ${BLOCKED} ORDER BY number LIMIT ${PAGE + 1} OFFSET ?3`;

export function createProfileComments(ground: Ground, rights: PeopleRights): ProfileComments {
  const { database, clock, search, layers, people, membership, roleOf } = ground;
  const madeBefore = openIdempotencyKeys(database);
  const byId = database.prepare('SELECT post, author, body FROM people_comments WHERE id = ?');
  const same = database.prepare(
    `SELECT id FROM people_comments WHERE author = ?1 AND ${createdAbout('?2')} AND post = ?3 AND body = ?4`,
  );
  const insert = database.prepare(
    'INSERT INTO people_comments (id, post, author, body, moderator, created) VALUES (?, ?, ?, ?, ?, ?)',
  );
  // The moderator's role stays only with those who still have it.
  const update = database.prepare(
    'UPDATE people_comments SET body = ?, edited = ?, moderator = moderator AND ? WHERE id = ?',
  );

  function change(id: string, body: string, member: Member, since?: string): void {
    const comment = byId.get(id);
    if (!comment) throw commentGone();
    rights.post(String(comment.post), member.id);
    if (comment.author !== member.id) throw new Refused('Das hat jemand anders geschrieben.', 403);
    if (comment.body === body) return;
    refuseOutdated(since, comment.body);
    update.run(body, clock.now(), Number(roleOf(member) !== 'user'), id);
  }
  return {
    async of(post, offset, reader, preview) {
      const { author } = rights.post(post, reader);
      const asStranger = preview && author === reader;
      const rows = await search(LIST, (!asStranger && reader) || '', post, offset);
      const items = rows.slice(0, PAGE).map((row) => ({
        id: String(row.id),
        author: String(row.author),
        username: String(row.username),
        ...membership.badges.of(String(row.author)),
        created: seconds(row.created),
        edited: seconds(row.edited),
        body: String(row.body),
        moderatorRole: row.moderator === 1,
      }));
      // Authors who read what others say to their post need no notification of it any more.
      if (author === reader)
        noteOnceWritable(ground, () => {
          for (const { id } of items) layers.notifications.answered(author, id);
        });
      return { items, more: rows.length > PAGE };
    },
    add({ post, body, asModerator, requestId }, member) {
      const { author } = rights.post(post, member.id);
      const made = madeBefore.by(member.id, requestId);
      if (made !== undefined) {
        // If the comment was deleted since, it stays away.
        if (byId.get(made) && !madeBefore.isSame(member.id, requestId, body)) {
          change(made, body, member);
          madeBefore.remember(member.id, requestId, made, body);
        }
        return made;
      }
      const before = requestId === undefined && same.get(member.id, clock.now(), post, body);
      if (before) return String(before.id);
      const id = newId();
      const isModerator = asModerator && roleOf(member) !== 'user';
      inTransaction(database, () => {
        insert.run(id, post, member.id, body, isModerator ? 1 : 0, clock.now());
        madeBefore.remember(member.id, requestId, id, body);
      });
      if (author !== member.id) {
        layers.notifications.add({ account: author, kind: 'profileReplies', actor: member.id, about: id });
      }
      return id;
    },
    change,
    remove(id, member) {
      const comment = byId.get(id);
      if (!comment) return false;
      // One's own words can also be taken back where one may read no longer.
      const isOwn = comment.author === member.id;
      if (!isOwn && rights.post(String(comment.post), member.id).author !== member.id) {
        throw new Refused('Das hat jemand anders geschrieben.', 403);
      }
      return people.posts.removeComment(id);
    },
  };
}
