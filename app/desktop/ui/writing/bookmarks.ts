// Bookmarks, and what else a reader keeps of somebody's post for themselves: a bookmark, a discussion to follow, or one
// to hear nothing of.

import { counted } from '../../../page/kit/count.ts';
import { failureText } from '../../../page/kit/failure.ts';
import { t } from '../../../page/texts.ts';
import type { ContentMarks, LayerContent } from '../../../shared/layers/layer-contents.ts';
import { askServer } from '../ground/ask-server.ts';
import { pressOnce } from '../ground/press-once.ts';
import type { ViewContext } from '../layers/views.ts';

/** Says on the line below the head why something went wrong. */
export function sayWhy(context: Pick<ViewContext, 'say'>, error: unknown): void {
  context.say(failureText(error), 'bad');
}

/** Gives the marks as they are now, or nothing when it didn't work. */
export async function toggleBookmark(
  context: ViewContext,
  { id, actions }: LayerContent,
  kind: keyof ContentMarks,
): Promise<ContentMarks | undefined> {
  if (!context.mayWrite()) return undefined;
  const value = !actions[kind];
  try {
    const reply = await pressOnce(`${kind} ${id}`, () => askServer('edge', { content: id, kind, value }));
    if (!reply || context.signal.aborted) return undefined;
    if (kind === 'bookmark') context.say(value ? t('Als Lesezeichen gespeichert.') : t('Lesezeichen entfernt.'));
    return reply.actions;
  } catch (error) {
    if (!context.signal.aborted) sayWhy(context, error);
    return undefined;
  }
}

export const bookmarkWords = ({ bookmark }: ContentMarks): string => (bookmark ? t('Gespeichert ✓') : t('Merken'));
export const commentWords = (number: number): string => counted(number, '1 Kommentar', '{count} Kommentare');
