// What stands on profiles. Callers have checked who may write or remove it.
import type { Audience } from '../../app/shared/people/profile.ts';
import type { Ground } from '../endpoint.ts';
import { newId } from '../new-id.ts';

export interface NewPost {
  readonly author: string;
  readonly audience: Audience;
  readonly body: string;
  readonly files?: readonly string[];
  /** What the post shares. */
  readonly kind?: string;
  readonly target?: string;
}

export interface Posts {
  add(post: NewPost): string;
  /** Tells whether the post was still there. `removeComment` does so for a comment. */
  remove(id: string): boolean;
  removeComment(id: string): boolean;
  /** The post stands there without this file. */
  detach(id: string, file: string): void;
}

export function openPosts({ database, clock }: Pick<Ground, 'database' | 'clock'>): Posts {
  const insert = database.prepare(
    'INSERT INTO people_posts (id, author, audience, body, files, kind, target, created) VALUES (?, ?, ?, ?, ?, ?, ?, ?)',
  );
  const remove = database.prepare('DELETE FROM people_posts WHERE id = ?');
  const removeComment = database.prepare('DELETE FROM people_comments WHERE id = ?');
  const detach = database.prepare(
    `UPDATE people_posts SET files = (SELECT json_group_array(value ORDER BY key) FROM json_each(files) WHERE value <> ?2)
      WHERE id = ?1`,
  );
  return {
    add({ author, audience, body, files = [], kind = null, target = null }) {
      const id = newId();
      insert.run(id, author, audience, body, JSON.stringify(files), kind, target, clock.now());
      return id;
    },
    remove: (id) => remove.run(id).changes > 0,
    removeComment: (id) => removeComment.run(id).changes > 0,
    detach: (id, file) => void detach.run(id, file),
  };
}
