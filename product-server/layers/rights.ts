// Who may see what: whoever hands something out asks here.
import type { Member } from '../endpoint.ts';
import type { StoredFile } from './files.ts';

/** What was published is for everybody, all else for whoever uploaded it. */
export const maySeeFile = ({ content, owner }: StoredFile, member: Member | undefined): boolean =>
  content !== null || owner === member?.id;
