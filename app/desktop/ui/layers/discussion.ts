// Loads one item with its comments, as many as stand on the page, and says when that takes too long.

import { t } from '../../../page/texts.ts';
import type { Discussion, LayerComment } from '../../../shared/layers/layer-contents.ts';
import { UserError } from '../../../shared/user-error.ts';
import { askServer } from '../ground/ask-server.ts';

const TIMEOUT = 12_000;

export interface CommentRange {
  /** The place of the first comment. */
  readonly offset: number;
  /** How many comments stood there: no fewer are loaded. */
  readonly least?: number;
  /** The id of a comment that has to be among them, wherever it stands. */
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

const page = async (id: string, commentsOffset: number): Promise<Discussion> =>
  (await withTimeout(askServer('get', { id, ...(commentsOffset ? { commentsOffset } : {}) }))).content;

export async function loadDiscussion(id: string, { offset, least = 0, comment }: CommentRange): Promise<Discussion> {
  const first = await page(id, offset);
  let [comments, more]: [readonly LayerComment[], boolean] = [first.comments, first.commentsMore];
  const isMissing = () => Boolean(comment) && !comments.some((each) => each.id === comment);
  while (more && (comments.length < least || isMissing())) {
    const next = await page(id, first.commentsOffset + comments.length);
    if (!next.comments.length) break;
    comments = [...comments, ...next.comments];
    more = next.commentsMore;
  }
  // The wanted comment isn't there. Those that were only looked through go, or each change would load them all again.
  const enough = isMissing() ? Math.max(least, first.comments.length) : comments.length;
  return { ...first, comments: comments.slice(0, enough), commentsMore: more || comments.length > enough };
}
