// Removes what is public, for everybody. Whatever goes leaves a protected copy.
import { type PublicKind, partOf } from '../../app/shared/moderation/public-parts.ts';
import { forbidden } from '../actions.ts';
import { createMessageTaking } from '../chat/moderating.ts';
import type { ActingOperator } from '../console/operators.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { isPublicPost } from '../people/rights.ts';
import { scopeOf } from './scope.ts';

const missingContent = () => new Refused('Dieser Inhalt ist nicht mehr da.', 404);

/** Removes a thing. The reason is for the archive. Reports about it, and about what went along, are done then. */
export type RemoveContent = (
  thing: { readonly kind: PublicKind; readonly id: string; readonly reason?: string },
  operator: Pick<ActingOperator, 'member' | 'rights' | 'afterwards'>,
) => void;

export function createRemoveContent(ground: Ground, closeReports: (removal: string) => void): RemoveContent {
  const { database, copies, accounts, people, layers } = ground;
  const takeMessage = createMessageTaking(ground);
  const typeOf = database.prepare('SELECT type FROM layer_contents WHERE id = ?');
  const findRating = database.prepare('SELECT kind, target, account FROM rating_names WHERE id = ?');
  const findPublicPost = database.prepare(`SELECT 1 WHERE ${isPublicPost('?')}`);
  const findPublicComment = database.prepare(`SELECT 1 FROM people_comments WHERE id = ? AND ${isPublicPost('post')}`);

  function removeRating(id: string): boolean {
    const row = findRating.get(id);
    if (!row) return false;
    const what = { kind: row.kind as 'website', target: String(row.target) };
    const account = String(row.account);
    if (Object.keys(layers.ratings.mine(what, account)).length === 0) return false;
    layers.ratings.rate(what, account, {});
    // The words that belong to the stars don't stand without them.
    if (what.kind === 'website') layers.reviews.remove(what.target, account);
    return true;
  }
  function removeMedium(id: string): boolean {
    const file = layers.files.find(id);
    if (!file?.shown || (file.post !== null && !findPublicPost.get(file.post))) return false;
    const owner = accounts.find(file.owner);
    if (file.post !== null) people.posts.detach(file.post, id);
    else if (owner && file.profileKind)
      people.profiles.save(owner.id, { ...people.profiles.of(owner), [file.profileKind]: '' });
    return layers.files.remove(id);
  }
  const removers: Readonly<Record<PublicKind, (id: string) => boolean | (() => void)>> = {
    content: layers.contents.remove,
    comment: layers.comments.moderate,
    rating: removeRating,
    'profile-post': (id) => findPublicPost.get(id) !== undefined && people.posts.remove(id),
    'profile-comment': (id) => findPublicComment.get(id) !== undefined && people.posts.removeComment(id),
    'profile-media': removeMedium,
    chat: takeMessage,
  };

  return ({ kind, id, reason = '' }, operator) => {
    const { member, rights, afterwards } = operator;
    // This right is needed wherever somebody deletes a thing from, such as a report.
    if (!rights.effective['moderation-delete']) throw forbidden();
    const type = kind === 'content' ? typeOf.get(id)?.type : '';
    if (type === undefined) throw missingContent();
    const { parts, self } = scopeOf(operator);
    if (!parts.includes(partOf(kind, String(type)))) throw forbidden();
    const taken = copies.remove({ kind, id, by: member.id, role: rights.role, reason }, () => removers[kind](id));
    if (!taken) throw missingContent();
    if (typeof taken === 'function') afterwards(taken);
    const removal = copies.removal(kind, id);
    // For chat messages, somebody looks first whether they are gone everywhere; for one's own things, somebody else
    // decides.
    if (removal && kind !== 'chat' && removal.author !== self) closeReports(removal.id);
    afterwards(() => void layers.files.cleanUp().catch(console.error));
  };
}
