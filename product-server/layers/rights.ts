// Who may see what: everything that hands something out asks here.
import type { ConversationRights } from '../conversations/rights.ts';
import type { Member } from '../endpoint.ts';
import type { PeopleRights } from '../people/rights.ts';
import type { StoredFile } from './files.ts';

export interface FileRights {
  readonly talks: Pick<ConversationRights, 'maySeeFile'>;
  readonly people: Pick<PeopleRights, 'maySeeFile'>;
}

/** What was published is for everybody, what was said for those who are there, all else for the one who uploaded it. */
export const maySeeFile = (file: StoredFile, member: Member | undefined, { talks, people }: FileRights): boolean => {
  if (file.conversation !== null) return talks.maySeeFile(file, member?.id);
  if (file.profileKind !== null) return people.maySeeFile(file, member?.id);
  return file.content !== null || file.owner === member?.id;
};
