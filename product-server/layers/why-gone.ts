import { type Ground, type Member, Refused } from '../endpoint.ts';
import { contentGone } from './contents.ts';

/** The refusal for an item that is gone. Its author learns when others deleted it. */
export function whyGone({ removal }: Ground['copies'], id: string, member: Member | undefined): Refused {
  const removed = removal('content', id);
  if (!removed) return contentGone();
  const byOthers = removed.role !== 'author' && removed.author === member?.id;
  return new Refused(
    byOthers ? 'Das Moderationsteam hat deinen Beitrag gelöscht.' : 'Dieser Beitrag wurde gelöscht.',
    404,
  );
}
