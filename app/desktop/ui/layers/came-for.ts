// A post that somebody came for, from a search or a notice, stays written in its layer's tab. Whoever has gone on from
// it finds the board there the next time, until they come for it anew.

export interface CameFor {
  /** The reader turns from one post, or from none, to the next. */
  turned(from: string | undefined, to: string | undefined): void;
  /** Whether they want it now. `wish` counts how often somebody came for something. */
  isWanted(post: string | undefined, wish: number | undefined): boolean;
}

export function createCameFor(): CameFor {
  const done = new Set<string>();
  let last: number | undefined;
  return {
    turned(from, to) {
      if (from) done.add(from);
      if (to) done.delete(to);
    },
    isWanted(post, wish) {
      if (post && wish !== last) done.delete(post);
      last = wish;
      return Boolean(post) && !done.has(post as string);
    },
  };
}
