// Restores what stood in Second Layers and was deleted. Callers have checked who may put it back, and that it still has
// a place.
import type { Ground } from '../endpoint.ts';
import { createRestoreRows, type DeletedRow } from '../restore-rows.ts';

export interface LayerRestore {
  content(row: DeletedRow): void;
  /** Restores what stands below an item that comes back. */
  comments(rows: readonly DeletedRow[]): void;
  /** Restores a single comment: its place was kept. */
  comment(row: DeletedRow): void;
  file(row: DeletedRow): void;
  stars(row: DeletedRow): void;
  /** Restores the link between two items, unless one of both is gone. */
  attachment(row: DeletedRow): void;
}

export function createLayerRestore({ database }: Pick<Ground, 'database'>): LayerRestore {
  const content = createRestoreRows(database, 'layer_contents');
  const comment = createRestoreRows(database, 'layer_comments');
  const file = createRestoreRows(database, 'layer_files');
  const reword = database.prepare(
    'UPDATE layer_comments SET author = ?, body = ?, edited = ?, moderator = ? WHERE id = ? AND author IS NULL',
  );
  const star = database.prepare('INSERT OR IGNORE INTO layer_ratings VALUES (?, ?, ?, ?, ?)');
  const attach = database.prepare(
    `INSERT OR IGNORE INTO layer_attachments SELECT ?1, ?2
      WHERE EXISTS (SELECT 1 FROM layer_contents WHERE id = ?1) AND EXISTS (SELECT 1 FROM layer_contents WHERE id = ?2)`,
  );
  const text = (value: unknown) => String(value);
  return {
    content,
    comments(rows) {
      const ids = new Set(rows.map(({ id }) => id));
      // The comment that somebody answered may have gone with its author.
      for (const row of rows) comment(ids.has(row.parent) ? row : { ...row, parent: null });
    },
    comment: ({ author, body, edited, moderator, id }) =>
      void reword.run(text(author), text(body), Number(edited), Number(moderator ?? 0), text(id)),
    // The upload is over: the same request may have brought another file since.
    file: (row) => file({ ...row, request: null }),
    stars: ({ kind, target, account, criterion, stars }) =>
      void star.run(text(kind), text(target), text(account), text(criterion), Number(stars)),
    attachment: (row) => void attach.run(text(row.content), text(row.item)),
  };
}
