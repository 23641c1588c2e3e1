/**
 * Asks for one push of the state. All that happens in one turn of the event loop reaches
 * the windows as one snapshot, never a half-applied one.
 */
export function createPush(isQuitting: () => boolean, flush: () => void): () => void {
  let queued = false;
  return () => {
    if (queued || isQuitting()) return;
    queued = true;
    queueMicrotask(() => {
      queued = false;
      if (!isQuitting()) flush();
    });
  };
}
