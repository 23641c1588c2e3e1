// Who may see what: everything that hands something out asks here.
import type { ConversationRights } from '../conversations/rights.ts';
import type { Member } from '../endpoint.ts';
import type { PeopleRights } from '../people/rights.ts';
import type { StoredFile } from './files.ts';

export interface FileRights {
  readonly talks: Pick<ConversationRights, 'maySeeFile'>;
  readonly people: Pick<PeopleRights, 'maySeeFile'>;
}

/**
 * Files that were published are for everybody, those that were sent for the people in the conversation, and all others
 * for whoever uploaded them.
 */
export const maySeeFile = (file: StoredFile, member: Member | undefined, { talks, people }: FileRights): boolean => {
  if (file.conversation !== null) return talks.maySeeFile(file, member?.id);
  if (file.profileKind !== null) return people.maySeeFile(file, member?.id);
  return file.content !== null || file.owner === member?.id;
};
