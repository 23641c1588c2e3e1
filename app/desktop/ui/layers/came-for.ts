// A post that somebody came for, from a search or a notification, stays written in its layer's tab. Anyone who has
// gone on from it finds the board there the next time, until they come for it anew.
import { fieldsOf, recordIn } from '../../../shared/is-record.ts';

export interface CameFor {
  /** The reader turns from one post, or from none, to the next. */
  turned(from: string | undefined, to: string | undefined): void;
  /** Whether the reader wants the post now. `wish` counts how often somebody came for something. */
  isWanted(post: string | undefined, wish: number | undefined): boolean;
}

/** What lies under this key outlasts the Second Layer's frame, which ends whenever another pane takes its place. */
const KEPT = 'tivora-came-for';
const MOST = 200;

export function createCameFor(): CameFor {
  const { posts, wish: before } = fieldsOf(recordIn(sessionStorage.getItem(KEPT) ?? ''));
  const leftPosts = new Set<unknown>(Array.isArray(posts) ? posts : []);
  let lastWish = before;
  const keep = () =>
    sessionStorage.setItem(KEPT, JSON.stringify({ posts: [...leftPosts].slice(-MOST), wish: lastWish }));
  return {
    turned(from, to) {
      if (from) leftPosts.add(from);
      if (to) leftPosts.delete(to);
      keep();
    },
    isWanted(post, wish) {
      if (post && wish !== lastWish) leftPosts.delete(post);
      lastWish = wish;
      keep();
      return Boolean(post) && !leftPosts.has(post);
    },
  };
}
