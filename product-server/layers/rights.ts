// Who may see what: whoever hands something out asks here.
import type { ConversationRights } from '../conversations/rights.ts';
import type { Member } from '../endpoint.ts';
import type { StoredFile } from './files.ts';

/** What was published is for everybody, what was said for who is there, all else for whoever uploaded it. */
export const maySeeFile = (
  file: StoredFile,
  member: Member | undefined,
  talks: Pick<ConversationRights, 'maySeeFile'>,
): boolean =>
  file.conversation === null ? file.content !== null || file.owner === member?.id : talks.maySeeFile(file, member?.id);
