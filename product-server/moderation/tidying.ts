// Lists what is public, and takes it away for everybody.
import {
  MODERATION_PAGE,
  type ModerationActions,
  type ModerationKind,
  rightToRemove,
} from '../../app/shared/moderation/moderation-actions.ts';
import { forbidden } from '../actions.ts';
import type { Acting } from '../console/operators.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { isPublicPost } from '../people/rights.ts';
import { seconds } from '../seconds.ts';

const PUBLIC = "audience = 'public'";
/** In the order in which things came: the newest page costs the same, however many there are. */
const LISTS: Readonly<Record<ModerationKind, string>> = {
  content: `SELECT item.id, title, type, username, item.created FROM layer_contents AS item
    JOIN accounts ON accounts.id = author WHERE ?1 = ?1 AND ?2 = ?2 ORDER BY item.rowid DESC`,
  comment: `SELECT said.id, substr(body, 1, 160) AS title, 'comment' AS type, username, said.created
    FROM layer_comments AS said JOIN accounts ON accounts.id = author WHERE ?1 = ?1 AND ?2 = ?2 ORDER BY number DESC`,
  rating: `SELECT name.id, kind AS type, username, name.created, (SELECT printf('%.1f ★', avg(stars))
      FROM layer_ratings AS given WHERE (given.account, given.kind, given.target) = (name.account, name.kind, name.target)
      HAVING count(*) > 0) AS title
    FROM rating_names AS name JOIN accounts ON accounts.id = account
    WHERE title IS NOT NULL AND (?2 = '' OR (kind = ?1 AND target = ?2))
      AND (kind <> 'profile-post' OR ${isPublicPost('name.target')}) ORDER BY name.rowid DESC`,
  'profile-post': `SELECT item.id, substr(body, 1, 160) AS title, 'post' AS type, username, item.created
    FROM people_posts AS item JOIN accounts ON accounts.id = author
    WHERE ${PUBLIC} AND ?1 = ?1 AND ?2 = ?2 ORDER BY number DESC`,
  'profile-comment': `SELECT said.id, substr(said.body, 1, 160) AS title, 'comment' AS type, username, said.created
    FROM people_comments AS said JOIN accounts ON accounts.id = said.author JOIN people_posts AS item ON item.id = post
    WHERE ${PUBLIC} AND ?1 = ?1 AND ?2 = ?2 ORDER BY said.number DESC`,
  'profile-media': `SELECT file.id, name AS title, mime AS type, username, file.created FROM layer_files AS file
    JOIN accounts ON accounts.id = owner WHERE shown = 1 AND ?1 = ?1 AND ?2 = ?2
      AND (post IS NULL OR ${isPublicPost('post')}) ORDER BY number DESC`,
};

const gone = () => new Refused('Dieser Inhalt ist nicht mehr da.', 404);

export interface Tidying {
  list(wanted: ModerationActions['moderation-list']['in']): Promise<ModerationActions['moderation-list']['out']>;
  remove(kind: ModerationKind, id: string, operator: Acting): void;
}

export function createTidying(ground: Ground): Tidying {
  const { database, search, copies, accounts, people, layers } = ground;
  const typeOf = database.prepare('SELECT type FROM layer_contents WHERE id = ?');
  const rating = database.prepare('SELECT kind, target, account FROM rating_names WHERE id = ?');
  const publicPost = database.prepare(`SELECT 1 FROM people_posts WHERE id = ? AND ${PUBLIC}`);
  const publicComment = database.prepare(`SELECT 1 FROM people_comments WHERE id = ? AND ${isPublicPost('post')}`);

  function removeRating(id: string): boolean {
    const row = rating.get(id);
    if (!row) return false;
    const what = { kind: row.kind as 'website', target: String(row.target) };
    const account = String(row.account);
    if (Object.keys(layers.ratings.mine(what, account)).length === 0) return false;
    layers.ratings.rate(what, account, {});
    // Its words don't stand without their stars.
    if (what.kind === 'website') layers.reviews.remove(what.target, account);
    return true;
  }
  function removeMedium(id: string): boolean {
    const file = layers.files.find(id);
    if (!file?.shown || (file.post !== null && !publicPost.get(file.post))) return false;
    const owner = accounts.find(file.owner);
    if (file.post !== null) people.posts.detach(file.post, id);
    else if (owner && file.profileKind)
      people.profiles.save(owner.id, { ...people.profiles.of(owner), [file.profileKind]: '' });
    return layers.files.remove(id);
  }
  const take: Readonly<Record<ModerationKind, (id: string) => boolean>> = {
    content: layers.contents.remove,
    comment: layers.comments.moderate,
    rating: removeRating,
    'profile-post': (id) => publicPost.get(id) !== undefined && people.posts.remove(id),
    'profile-comment': (id) => publicComment.get(id) !== undefined && people.posts.removeComment(id),
    'profile-media': removeMedium,
  };

  return {
    async list({ kind, offset, targetKind = '', target = '' }) {
      const rows = await search(`${LISTS[kind]} LIMIT ${MODERATION_PAGE + 1} OFFSET ?3`, targetKind, target, offset);
      const items = rows.slice(0, MODERATION_PAGE).map(({ id, title, type, username, created }) => ({
        id: String(id),
        title: String(title),
        type: String(type),
        username: String(username),
        ...(created === null ? {} : { created: seconds(created) }),
      }));
      return { items, more: rows.length > MODERATION_PAGE };
    },
    remove(kind, id, { member, rights, log, afterwards }) {
      log({ kind, id });
      const type = kind === 'content' ? typeOf.get(id)?.type : '';
      if (type === undefined) throw gone();
      if (!rights.effective[rightToRemove(kind, String(type))]) throw forbidden();
      if (!copies.remove({ kind, id, by: member.id, role: rights.role }, () => take[kind](id))) throw gone();
      afterwards(() => void layers.files.tidy().catch(console.error));
    },
  };
}
