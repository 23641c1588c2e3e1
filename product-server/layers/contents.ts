// The posts, reviews, pictures and videos that people publish in Second Layers.
import { randomBytes } from 'node:crypto';
import type { Ground } from '../endpoint.ts';
import { allOrNone } from '../tables.ts';

export type ContentType = 'post' | 'review' | 'image' | 'video';

export interface NewContent {
  readonly layer: string;
  readonly type: ContentType;
  readonly author: string;
  readonly title: string;
  readonly body: string;
  readonly rating?: number;
  readonly quote?: string;
}

export interface Contents {
  /** What its author calls the page is the page's title from now on, if it had none. */
  publish(content: NewContent, pageTitle?: string): string;
}

export function openContents({ database, clock }: Pick<Ground, 'database' | 'clock'>): Contents {
  const insert = database.prepare(
    `INSERT INTO layer_contents (id, layer, type, author, title, body, rating, quote, created, active)
      VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?9)`,
  );
  const name = database.prepare("UPDATE layers SET title = ? WHERE id = ? AND title = ''");
  return {
    publish({ layer, type, author, title, body, rating, quote }, pageTitle = '') {
      const id = randomBytes(16).toString('hex');
      allOrNone(database, () => {
        insert.run(id, layer, type, author, title, body, rating ?? null, quote ?? null, clock.now());
        name.run(pageTitle, layer);
      });
      return id;
    },
  };
}
