// Restores what stood on profiles and was deleted. Callers have checked who may put it back, and that it still has
// a place.
import type { Ground } from '../endpoint.ts';
import { createRestoreRows, type DeletedRow } from '../restore-rows.ts';

export interface ProfileRestore {
  post(row: DeletedRow): void;
  comment(row: DeletedRow): void;
  /** The post shows the file again, after its others. */
  attach(post: string, file: string): void;
}

export function createProfileRestore({ database }: Pick<Ground, 'database'>): ProfileRestore {
  const attach = database.prepare("UPDATE people_posts SET files = json_insert(files, '$[#]', ?) WHERE id = ?");
  return {
    post: createRestoreRows(database, 'people_posts'),
    comment: createRestoreRows(database, 'people_comments'),
    attach: (post, file) => void attach.run(file, post),
  };
}
