// Who may see what of whom: profiles, lists, posts and their files all ask here.
import type { Audience } from '../../app/shared/people/profile.ts';
import { type Ground, Refused } from '../endpoint.ts';
import type { StoredFile } from '../layers/files.ts';
import type { Relationships } from './relationships.ts';

export interface Post {
  readonly author: string;
  readonly audience: Audience;
}

export interface PeopleRights {
  /** Gives the audiences to which the reader belongs on this person's profile; none between blocked people. */
  audiences(owner: string, reader: string | undefined): readonly Audience[];
  /** Refuses a post that the reader may not see like one that doesn't exist. */
  post(id: string, reader: string | undefined): Post;
  maySeeFile(file: StoredFile, reader: string | undefined): boolean;
}

/** For queries: everybody may see the profile post with this id. It looks up that one, however many there are. */
export const isPublicPost = (id: string): string =>
  `EXISTS (SELECT 1 FROM people_posts AS open WHERE open.id = ${id} AND open.audience = 'public')`;

export const postGone = () => new Refused('Dieser Beitrag ist nicht mehr da.', 404);

export function createPeopleRights({ database }: Pick<Ground, 'database'>, relationships: Relationships): PeopleRights {
  const find = database.prepare('SELECT author, audience FROM people_posts WHERE id = ?');
  const look = (id: string, reader: string | undefined): Post | undefined => {
    const post = find.get(id) as unknown as Post | undefined;
    return post && rights.audiences(post.author, reader).includes(post.audience) ? post : undefined;
  };
  const rights: PeopleRights = {
    audiences(owner, reader) {
      if (owner === reader) return ['public', 'friends', 'private'];
      const relationship = reader ? relationships.of(reader, owner) : '';
      if (relationship === 'blocked') return [];
      return relationship === 'friends' ? ['public', 'friends'] : ['public'];
    },
    post(id, reader) {
      const post = look(id, reader);
      if (!post) throw postGone();
      return post;
    },
    maySeeFile: ({ owner, shown, post }, reader) =>
      post === null ? shown === 1 || owner === reader : look(post, reader) !== undefined,
  };
  return rights;
}
