// What people write to each other about a post, a picture or a review.
import { type Ground, type Member, Refused } from '../endpoint.ts';
import { createdAbout, openIdempotencyKeys } from '../idempotency.ts';
import { inTransaction } from '../migrations.ts';
import { newId } from '../new-id.ts';
import { refuseOutdated } from '../refuse-outdated.ts';
import { COMMENT_PLACE, pageStart } from './comment-place.ts';
import { liveliest } from './tables.ts';

export interface NewComment {
  readonly content: string;
  readonly author: string;
  /** The comment that it answers. */
  readonly parent: string | null;
  readonly body: string;
  readonly asModerator?: boolean;
  readonly requestId?: string | undefined;
}

export interface CommentChange {
  readonly body: string;
  readonly isModerator: boolean;
  /** The version that its author had in view. */
  readonly since?: string | undefined;
}

export interface Comments {
  /** Gives the comment, and where its page begins for its author. */
  add(comment: NewComment): { readonly id: string; readonly commentsOffset: number };
  /** Gives the item below which the comment stands. The moderator's role stays only with those who still have it. */
  change(id: string, member: Member, change: CommentChange): string;
  /** Tells whether the comment was still there: after a lost answer people press once more. */
  remove(id: string, member: Member): boolean;
  /** Removes a comment, whoever wrote it, for those whom the operators trust. */
  moderate(id: string): boolean;
  /** Empties all comments of an account. They keep their places. */
  forget(account: string): void;
}

const commentGone = () => new Refused('Dieser Kommentar ist nicht mehr da.', 404);

export function openComments({ database, clock }: Pick<Ground, 'database' | 'clock'>): Comments {
  const madeBefore = openIdempotencyKeys(database);
  const byId = database.prepare('SELECT id, content, author, body, moderator FROM layer_comments WHERE id = ?');
  const findSame = database.prepare(
    `SELECT id FROM layer_comments
      WHERE author = ?1 AND ${createdAbout('?2')} AND content = ?3 AND parent IS ?4 AND body = ?5`,
  );
  const insert = database.prepare(
    'INSERT INTO layer_comments (id, content, parent, author, body, created, moderator) VALUES (?, ?, ?, ?, ?, ?, ?)',
  );
  const findPlace = database.prepare(COMMENT_PLACE);
  const stir = database.prepare(`UPDATE layer_contents SET active = ${liveliest('?1')} WHERE id = ?2`);
  const update = database.prepare('UPDATE layer_comments SET body = ?, edited = ?, moderator = ? WHERE id = ?');
  const remove = database.prepare(
    "UPDATE layer_comments SET author = NULL, body = '', edited = 0 WHERE id = ? AND author IS NOT NULL",
  );
  const removeAll = database.prepare("UPDATE layer_comments SET author = NULL, body = '', edited = 0 WHERE author = ?");

  function ownComment(id: string, member: Pick<Member, 'id'>) {
    const comment = byId.get(id);
    if (!comment?.author) throw commentGone();
    if (comment.author !== member.id) throw new Refused('Das hat jemand anders geschrieben.', 403);
    return comment;
  }

  function change(id: string, member: Pick<Member, 'id'>, body: string, asModerator: boolean): void {
    const comment = ownComment(id, member);
    const role = Number(asModerator);
    if (comment.body === body && comment.moderator === role) return;
    const now = clock.now();
    inTransaction(database, () => {
      update.run(body, now, role, id);
      stir.run(now, String(comment.content));
    });
  }
  function make({ content, author, parent, body, asModerator = false, requestId }: NewComment) {
    const now = clock.now();
    const answered = parent === null ? undefined : byId.get(parent);
    if (parent !== null && (!answered?.author || answered.content !== content)) throw commentGone();
    const before = requestId === undefined && findSame.get(author, now, content, parent, body);
    if (before) return before;
    return inTransaction(database, () => {
      stir.run(now, content);
      const id = newId();
      madeBefore.remember(author, requestId, id, body);
      insert.run(id, content, parent, author, body, now, asModerator ? 1 : 0);
      return { id };
    });
  }

  const comments: Comments = {
    add(comment) {
      const { author, body, asModerator = false, requestId } = comment;
      const made = madeBefore.by(author, requestId);
      const before = made === undefined ? undefined : byId.get(made);
      // If the comment was deleted since, it stays away.
      if (before?.author && !madeBefore.isSame(author, requestId, body)) {
        change(String(before.id), { id: author }, body, asModerator);
        madeBefore.remember(author, requestId, String(before.id), body);
      }
      const id = String((before ?? make(comment)).id);
      return { id, commentsOffset: pageStart(findPlace.get(author, id)?.position) };
    },
    change(id, member, { body, isModerator, since }) {
      const { content, moderator, body: before } = ownComment(id, member);
      if (body !== before) refuseOutdated(since, before);
      // Only a comment that is still being written takes another role.
      change(id, member, body, isModerator && moderator === 1);
      return String(content);
    },
    remove(id, member) {
      if (!byId.get(id)?.author) return false;
      ownComment(id, member);
      return comments.moderate(id);
    },
    moderate: (id) => remove.run(id).changes > 0,
    forget: (account) => void removeAll.run(account),
  };
  return comments;
}
