// Where a comment stands in its discussion, as each reader sees that: the comments of people whom they have blocked don't
// count.
import { COMMENT_PAGE } from '../../app/shared/layers/layer-contents.ts';
import { BLOCKED } from '../chat/blocked-people.ts';

/** Deleted comments keep their places. */
export const SEEN_COMMENTS = `(author IS NULL OR author NOT IN ${BLOCKED})`;

/** For the reader, `?1`, and the comment, `?2`: how many stand before it. */
export const COMMENT_PLACE = `SELECT content AS item, ${SEEN_COMMENTS} AS isSeen, (
    SELECT count(*) FROM layer_comments WHERE content = wanted.content AND number < wanted.number AND ${SEEN_COMMENTS}
  ) AS position FROM layer_comments AS wanted WHERE id = ?2`;

/** Where the page begins on which something stands. */
export const pageStart = (position: unknown): number => Number(position) - (Number(position) % COMMENT_PAGE);
