// Sends a post until it is certain that it was published, once, and whole.

import { failureText } from '../../../page/kit/failure.ts';
import { t } from '../../../page/texts.ts';
import type { LayerContent } from '../../../shared/layers/layer-contents.ts';
import type { PublishedItem, Submission, WritingActions } from '../../../shared/layers/writing-actions.ts';
import type { DraftOfRequest } from '../../../shared/requests.ts';
import { isServerId } from '../../../shared/server-ids.ts';
import { UserError } from '../../../shared/user-error.ts';
import { askServer } from '../ground/ask-server.ts';

/** Sends a post, and names its draft, which is done with once the server has the post. */
export async function send(submission: Submission, draft: DraftOfRequest): Promise<PublishedItem> {
  const reply =
    'id' in submission
      ? await askServer('edit', { ...(submission as WritingActions['edit']['in']), draft })
      : await askServer('publish', { ...(submission as WritingActions['publish']['in']), draft });
  if (!isServerId(reply.id)) throw new UserError('Die Veröffentlichung konnte noch nicht bestätigt werden.');
  return reply;
}

/** Whether these very words are published. */
export const isThere = (content: LayerContent, { title, body, quote = '' }: Submission): boolean =>
  content.title === title && content.body === body && (content.quote ?? '') === quote;

/**
 * The server knows the request already. Two windows may have written on the same draft, and the other one published
 * first: then these words are still to be sent. `first`: they had never been on their way before.
 */
export async function wasOurs({ id }: PublishedItem, submission: Submission, first: boolean): Promise<boolean> {
  try {
    const { content } = await askServer('get', { id });
    if (isThere(content, submission)) return true;
    // What was changed since is newer than these words.
    return !first && content.edited > 0;
  } catch (error) {
    // A post that was deleted since stays away.
    if (error instanceof UserError && error.status === 404) return !first;
    throw error;
  }
}

export const unconfirmed = (submission: Submission, error: unknown): string => {
  const what =
    'id' in submission
      ? t('Die Änderungen wurden noch nicht bestätigt.')
      : t('Die Veröffentlichung wurde noch nicht bestätigt.');
  return `${what} ${t('Prüfe denselben Sendevorgang erneut.')} ${failureText(error, '')}`.trim();
};
