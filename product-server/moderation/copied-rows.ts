// What goes when something is deleted: the thing itself, and all that went along with it.
import type { DatabaseSync, StatementSync } from 'node:sqlite';
import type { PublicKind } from '../../app/shared/moderation/public-parts.ts';
import { isPublicPost } from '../people/rights.ts';

/**
 * The parts of a removal: whatever can be deleted by itself, others' stars for it, and what a post showed or was shown
 * in.
 */
export type CopiedPart = PublicKind | 'stars' | 'attachment';

const COMMENTS = 'SELECT * FROM layer_comments WHERE';
const CONTENTS = 'SELECT rowid, * FROM layer_contents WHERE';
/** The words that somebody wrote with their stars for a page go with them. */
const REVIEW = `SELECT item.id FROM layer_contents AS item JOIN rating_names AS name
  ON name.kind = 'website' AND name.target = layer AND name.account = author WHERE type = 'review' AND name.id = ?1`;
const PROFILE_COMMENTS = 'SELECT * FROM people_comments WHERE';
const FILES = 'SELECT *, owner AS author FROM layer_files WHERE';
const starsFor = (kind: string, target: string) =>
  `SELECT *, account AS author FROM layer_ratings WHERE kind = '${kind}' AND target IN (${target})`;

/** Comments that were deleted before are copied, too: they keep the places of their answers. */
const withContent = (which: string): readonly (readonly [CopiedPart, string])[] => [
  ['content', `${CONTENTS} id IN (${which})`],
  ['comment', `${COMMENTS} content IN (${which})`],
  ['profile-media', `${FILES} content IN (${which})`],
  ['stars', starsFor('content', which)],
  ['attachment', `SELECT *, NULL AS author FROM layer_attachments WHERE content IN (${which}) OR item IN (${which})`],
];

/** The queries for each kind give rows with an `author`, or nobody's. The first row is the thing itself. */
const ROWS: Readonly<Record<PublicKind, readonly (readonly [CopiedPart, string])[]>> = {
  content: withContent('?1'),
  comment: [['comment', `${COMMENTS} author IS NOT NULL AND id = ?1`]],
  rating: [
    [
      'rating',
      `SELECT rating.*, rating.account AS author FROM layer_ratings AS rating
        JOIN rating_names AS name USING (account, kind, target) WHERE name.id = ?1`,
    ],
    ...withContent(REVIEW),
  ],
  'profile-post': [
    ['profile-post', "SELECT * FROM people_posts WHERE audience = 'public' AND id = ?1"],
    ['profile-comment', `${PROFILE_COMMENTS} ${isPublicPost('post')} AND post = ?1`],
    ['profile-media', `${FILES} ${isPublicPost('post')} AND post = ?1`],
    ['stars', `${starsFor('profile-post', '?1')} AND ${isPublicPost('layer_ratings.target')}`],
  ],
  'profile-comment': [['profile-comment', `${PROFILE_COMMENTS} ${isPublicPost('post')} AND id = ?1`]],
  'profile-media': [['profile-media', `${FILES} shown = 1 AND (post IS NULL OR ${isPublicPost('post')}) AND id = ?1`]],
  chat: [
    ['chat', "SELECT *, iif(person GLOB 'u:*', substr(person, 3), NULL) AS author FROM chat_messages WHERE id = ?1"],
  ],
};

export interface CopiedRow {
  readonly part: CopiedPart;
  readonly target: string;
  readonly author: string | null;
  readonly record: Readonly<Record<string, unknown>>;
}

export function createRowsOf(database: DatabaseSync): (kind: PublicKind, id: string) => CopiedRow[] {
  const prepared = Object.entries(ROWS).map(([kind, rows]) => [
    kind,
    rows.map(([part, sql]) => [part, database.prepare(sql)] as const),
  ]);
  const queries: Readonly<Record<PublicKind, readonly (readonly [CopiedPart, StatementSync])[]>> =
    Object.fromEntries(prepared);
  return (kind, id) =>
    queries[kind].flatMap(([part, find]) =>
      find.all(id).map((record) => ({
        part,
        target: String(record.id ?? id),
        author: record.author === null ? null : String(record.author),
        record,
      })),
    );
}
