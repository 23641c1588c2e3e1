// The posts, reviews, pictures and videos that people publish in Second Layers.
import type { ContentType } from '../../app/shared/layers/layer-contents.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { inTransaction } from '../migrations.ts';
import { newId } from '../new-id.ts';
import { liveliest } from './tables.ts';

export interface NewContent {
  readonly layer: string;
  readonly type: ContentType;
  readonly author: string;
  readonly title: string;
  readonly body: string;
  readonly rating?: number;
  readonly quote?: string;
  /** Gallery items that the post shows. */
  readonly attachments?: readonly string[];
}

export interface Contents {
  /** What its author calls the page is the page's title from now on, if it had none and everybody may read it. */
  publish(content: NewContent, pageTitle?: string): string;
  /** Refuses an item that isn't there, or no longer. */
  find(id: string): { readonly layer: string; readonly author: string };
  /** Tells whether the item was still there. Callers have checked who may remove it. */
  remove(id: string): boolean;
}

export const contentGone = () => new Refused('Dieser Beitrag ist nicht mehr da.', 404);

export function openContents({ database, clock, accounts }: Pick<Ground, 'database' | 'clock' | 'accounts'>): Contents {
  const insert = database.prepare(
    `INSERT INTO layer_contents (id, layer, type, author, title, body, rating, quote, created, active)
      VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ${liveliest('?9')})`,
  );
  const attach = database.prepare('INSERT INTO layer_attachments VALUES (?, ?)');
  const name = database.prepare("UPDATE layers SET title = publicTitle(?, url, ?) WHERE id = ? AND title = ''");
  const remove = database.prepare('DELETE FROM layer_contents WHERE id = ?');
  const byId = database.prepare('SELECT layer, author FROM layer_contents WHERE id = ?');
  return {
    find(id) {
      const row = byId.get(id);
      if (!row) throw contentGone();
      return { layer: String(row.layer), author: String(row.author) };
    },
    remove: (id) => remove.run(id).changes > 0,
    publish({ layer, type, author, title, body, rating, quote, attachments = [] }, pageTitle = '') {
      const id = newId();
      inTransaction(database, () => {
        insert.run(id, layer, type, author, title, body, rating ?? null, quote ?? null, clock.now());
        for (const item of attachments) attach.run(id, item);
        const { profile } = accounts.find(author) ?? {};
        if (pageTitle && profile) name.run(pageTitle, JSON.stringify(profile), layer);
      });
      return id;
    },
  };
}
