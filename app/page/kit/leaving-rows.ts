// A row that somebody removes goes with the press: the answer would move the others just before the next one. If the
// removal is refused, the row comes back.
//   const leaving = createLeavingRows(redraw)
//   rows.filter(({ id }) => !leaving.has(id)), and for the button: leaving.remove(id, () => ask('remove', { id }))

export interface LeavingRows {
  has(key: string): boolean;
  /** Hides the row while `step` runs, and ends as that does. */
  remove(key: string, step: () => Promise<unknown>): Promise<void>;
}

export function createLeavingRows(redraw: () => void): LeavingRows {
  const keys = new Set<string>();
  return {
    has: (key) => keys.has(key),
    async remove(key, step) {
      keys.add(key);
      redraw();
      try {
        await step();
      } finally {
        keys.delete(key);
      }
    },
  };
}
