// Loads one item with its comments, as many as stand on the page, and says when that takes too long.

import { t } from '../../../page/texts.ts';
import { COMMENT_PAGE, type Discussion } from '../../../shared/layers/layer-contents.ts';
import { UserError } from '../../../shared/user-error.ts';
import { askServer } from '../ground/ask-server.ts';

const TIMEOUT = 12_000;
/** The most comments that are loaded on the way to another one; beyond that, the discussion goes on at its page. */
export const MOST_BETWEEN = 150;

export interface CommentRange {
  /** The place of the first comment. */
  readonly offset: number;
  /** How many comments stood there: no fewer are loaded. */
  readonly least?: number;
  /** The id of a comment that has to be there: the list begins at its page, wherever that is. */
  readonly comment?: string | undefined;
}

function withTimeout<Value>(answer: Promise<Value>): Promise<Value> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise<never>((_, fail) => {
    const text = t('Die Diskussion konnte nicht rechtzeitig geladen werden. Bitte erneut versuchen.');
    timer = setTimeout(() => fail(UserError.of(text)), TIMEOUT);
  });
  return Promise.race([answer, late]).finally(() => clearTimeout(timer));
}

export async function loadPage(id: string, commentsOffset: number, comment?: string): Promise<Discussion> {
  const where = { ...(commentsOffset ? { commentsOffset } : {}), ...(comment ? { comment } : {}) };
  return (await withTimeout(askServer('get', { id, ...where }))).content;
}

export async function loadDiscussion(id: string, { offset, least = 0, comment }: CommentRange): Promise<Discussion> {
  let discussion = await loadPage(id, offset, comment);
  const { commentsOffset } = discussion;
  // Somebody who wrote many of them was blocked since, and the discussion ends before this place.
  if (commentsOffset && !discussion.comments.length) {
    return loadDiscussion(id, { offset: Math.max(0, commentsOffset - COMMENT_PAGE), least });
  }
  // Whoever looks back at what somebody answered reads on to where they were, unless that is far.
  const between = offset - commentsOffset;
  const count = between >= 0 && between <= MOST_BETWEEN ? between + least : 0;
  while (discussion.commentsMore && discussion.comments.length < count) {
    const next = await loadPage(id, commentsOffset + discussion.comments.length);
    if (!next.comments.length) break;
    const comments = [...discussion.comments, ...next.comments];
    discussion = { ...discussion, comments, commentsMore: next.commentsMore };
  }
  return discussion;
}
