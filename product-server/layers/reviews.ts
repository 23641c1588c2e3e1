// The words that people add to their stars for a page: one item of its Second Layer for each person and page.
import type { WrittenReview } from '../../app/shared/layers/ratings.ts';
import type { Ground, Member } from '../endpoint.ts';
import type { Contents } from './contents.ts';
import type { Notifications } from './notifications.ts';
import type { LayerPages } from './pages.ts';
import { liveliest } from './tables.ts';

export interface NewReview {
  readonly layer: string;
  readonly title: string;
  readonly body: string;
  readonly rating: number;
}

export interface Reviews {
  of(layer: string, author: string): WrittenReview | null;
  /** The review takes the place of what stood there. */
  write(review: NewReview, author: Member): void;
  /** Gives other stars to the same words. */
  star(layer: string, author: string, rating: number): void;
  remove(layer: string, author: string): void;
}

export function openReviews(
  { database, clock }: Pick<Ground, 'database' | 'clock'>,
  { pages, contents, notifications }: { pages: LayerPages; contents: Contents; notifications: Notifications },
): Reviews {
  const OWN = "type = 'review' AND layer = ? AND author = ?";
  const find = database.prepare(`SELECT id, title, body FROM layer_contents WHERE ${OWN}`);
  const change = database.prepare(
    `UPDATE layer_contents SET title = ?, body = ?, rating = ?, edited = ?5, active = ${liveliest('?5')} WHERE id = ?4`,
  );
  // If the author is writing on another device, they learn of it before they save their text.
  const star = database.prepare(`UPDATE layer_contents SET rating = ?1, edited = ?2 WHERE ${OWN} AND rating IS NOT ?1`);
  const remove = database.prepare(`DELETE FROM layer_contents WHERE ${OWN}`);
  const reviews: Reviews = {
    of: (layer, author) => (find.get(layer, author) as unknown as WrittenReview | undefined) ?? null,
    write({ layer, title, body, rating }, member) {
      const before = reviews.of(layer, member.id);
      const same = before?.title === title && before.body === body;
      if (same) reviews.star(layer, member.id, rating);
      else if (before) change.run(title, body, rating, before.id, clock.now());
      const id =
        before?.id ??
        contents.publish(
          { layer, type: 'review', author: member.id, title, body, rating },
          pages.titleFor(layer, member),
        );
      notifications.tell({ content: id, author: member.id, text: `${title}\n${body}` });
    },
    star: (layer, author, rating) => void star.run(rating, clock.now(), layer, author),
    remove: (layer, author) => void remove.run(layer, author),
  };
  return reviews;
}
