// Tick boxes that act at once (optimistic updates): what was pressed stands there while it is stored, and goes back when
// that fails.
export function createTicks<Key>(redraw: () => void) {
  const pressed = new Map<Key, { readonly on: boolean }>();
  return {
    isOn: (key: Key, stored: boolean): boolean => pressed.get(key)?.on ?? stored,
    /** `store` tells the user itself what went wrong. */
    async turn(key: Key, { target }: Event, store: (on: boolean) => Promise<unknown>): Promise<void> {
      const own = { on: (target as HTMLInputElement).checked };
      pressed.set(key, own);
      redraw();
      await store(own.on);
      // The same box was pressed again meanwhile, and that press decides.
      if (pressed.get(key) !== own) return;
      pressed.delete(key);
      redraw();
    },
  };
}
