/** Waits for a window that `before` doesn't hold: it appears a little after its page, on a busy machine much later. */
export async function findNewWindow<Id>(before: ReadonlySet<Id>, list: () => readonly Id[]): Promise<Id | undefined> {
  for (let tries = 0; tries < 400; tries++) {
    const found = list().find((id) => !before.has(id));
    if (found !== undefined) return found;
    await new Promise((resolve) => setTimeout(resolve, 5));
  }
  return undefined;
}
