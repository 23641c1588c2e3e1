// What waits in memory for slow senders: answers that they have yet to read, and requests whose end is still to come.
// Beyond a limit, the connection ends that has waited longest, so nobody fills the memory, or keeps new requests out.

interface Waiting {
  readonly destroyed: boolean;
  once(event: 'close', hear: () => void): unknown;
  destroy(): unknown;
}

/** Tells of the bytes that wait with a request or its answer, until that closes. */
export type HoldBytes = (sender: string, held: Waiting, bytes: number) => void;

export function limitWaitingBytes(most: number): HoldBytes {
  const senders = new Map<string, { readonly held: Map<Waiting, number>; sum: number }>();
  function release(sender: string, waiting: Waiting): void {
    const own = senders.get(sender);
    if (!own) return;
    own.sum -= own.held.get(waiting) ?? 0;
    own.held.delete(waiting);
    if (own.held.size === 0) senders.delete(sender);
  }
  return (sender, waiting, bytes) => {
    if (waiting.destroyed) return;
    const own = senders.get(sender) ?? { held: new Map(), sum: 0 };
    senders.set(sender, own);
    own.held.set(waiting, bytes);
    own.sum += bytes;
    waiting.once('close', () => release(sender, waiting));
    for (const longest of own.held.keys()) {
      if (own.sum <= most) break;
      release(sender, longest);
      longest.destroy();
    }
  };
}
