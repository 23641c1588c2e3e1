// What people share in their timelines, as it stands now: only what everybody may see.
import type { StatementSync } from 'node:sqlite';
import type { ShareKind } from '../../app/shared/addresses/share-target.ts';
import type { SharedItem } from '../../app/shared/people/profile.ts';
import type { Ground } from '../endpoint.ts';
import { mediaFileIn } from '../media-file.ts';
import { isPublicPost } from '../people/rights.ts';

const FILES = (where: string) => `(SELECT json_group_array(json_object('id', id, 'mime', mime, 'name', name,
  'size', size, 'width', width, 'height', height) ORDER BY number) FROM layer_files WHERE ${where})`;
const NO_FILES = `'[]'`;
const USER = `SELECT id AS author, username, username AS title, '' AS body, ${NO_FILES} AS files
  FROM accounts WHERE id = ?`;
const PAGE = `SELECT '' AS author, '' AS username, title, url AS body, ${NO_FILES} AS files
  FROM layers WHERE id = ?`;
const CONTENT = `SELECT author, username, title, body, ${FILES('content = item.id')} AS files
  FROM layer_contents AS item JOIN accounts ON accounts.id = author WHERE item.id = ?`;
const POST = `SELECT author, username, '' AS title, body, ${FILES('post = item.id')} AS files
  FROM people_posts AS item JOIN accounts ON accounts.id = author WHERE item.id = ? AND audience = 'public'`;

/**
 * The queries. Some give people `beside` the author, named as in lists of blocked people: whose post a comment stands
 * below, and who spoke without an account.
 */
const QUERIES: Readonly<Record<ShareKind, string>> = {
  user: USER,
  'rating-user': USER,
  layer: PAGE,
  'rating-website': PAGE,
  content: CONTENT,
  'rating-content': CONTENT,
  'profile-post': POST,
  'rating-profile-post': POST,
  comment: `SELECT said.author, username, title, said.body, ${NO_FILES} AS files, 'u:' || item.author AS beside
    FROM layer_comments AS said JOIN accounts ON accounts.id = said.author
    JOIN layer_contents AS item ON item.id = content WHERE said.id = ?`,
  'profile-comment': `SELECT said.author, username, '' AS title, said.body, ${NO_FILES} AS files,
    'u:' || item.author AS beside FROM people_comments AS said JOIN accounts ON accounts.id = said.author
    JOIN people_posts AS item ON item.id = post WHERE said.id = ? AND audience = 'public'`,
  media: `SELECT owner AS author, username, '' AS title, '' AS body, ${FILES('id = medium.id')} AS files
    FROM layer_files AS medium JOIN accounts ON accounts.id = owner WHERE medium.id = ? AND (content IS NOT NULL
      OR shown = 1 AND (post IS NULL OR ${isPublicPost('post')}))`,
  chat: `SELECT iif(person GLOB 'u:*', substr(person, 3), '') AS author, name AS username, '' AS title, text AS body,
    ${NO_FILES} AS files, person AS beside FROM chat_messages WHERE id = ?`,
};

const hostOf = (url: string | undefined) => URL.parse(url ?? '')?.hostname ?? '';

/**
 * Finds a shared thing. Gives nothing once it isn't public any more, or when the reader wants to hear nothing of its
 * author, nor of whose post it stands below.
 */
export type FindShared = (
  kind: ShareKind,
  id: string,
  reader: string | undefined,
) => Exclude<SharedItem, { readonly unavailable: true }> | undefined;

export function createSharedItems({
  database,
  blockedPeople,
  membership,
}: Pick<Ground, 'database' | 'blockedPeople' | 'membership'>): FindShared {
  const prepared = Object.entries(QUERIES).map(([kind, sql]) => [kind, database.prepare(sql)]);
  const queries: Readonly<Record<ShareKind, StatementSync>> = Object.fromEntries(prepared);
  return (kind, id, reader) => {
    const row = queries[kind].get(id);
    if (!row) return undefined;
    const people = [`u:${row.author}`, String(row.beside)];
    if (reader && people.some((person) => blockedPeople.between(`u:${reader}`, person))) return undefined;
    const { author, username, title, body, files } = row as Readonly<Record<string, string>>;
    return {
      kind,
      id,
      author: author ?? '',
      username: username ?? '',
      ...(author ? membership.badges.of(author) : {}),
      title: title || (author ? '' : hostOf(body)),
      body: body ?? '',
      files: JSON.parse(files ?? '[]').map(mediaFileIn),
    };
  };
}
