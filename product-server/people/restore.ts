// What stood on profiles and was deleted, as it was. Who may put it back, and whether it still has a place, is asked before.
import type { Ground } from '../endpoint.ts';
import { createPutBack, type Kept } from '../restore-rows.ts';

export interface ProfilePuttingBack {
  post(row: Kept): void;
  comment(row: Kept): void;
  /** The post shows the file again, after its others. */
  attach(post: string, file: string): void;
}

export function createProfilePuttingBack({ database }: Pick<Ground, 'database'>): ProfilePuttingBack {
  const attach = database.prepare("UPDATE people_posts SET files = json_insert(files, '$[#]', ?) WHERE id = ?");
  return {
    post: createPutBack(database, 'people_posts'),
    comment: createPutBack(database, 'people_comments'),
    attach: (post, file) => void attach.run(file, post),
  };
}
