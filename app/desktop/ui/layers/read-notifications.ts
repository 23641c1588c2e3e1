// Anyone who has an answer before their eyes has read it: its notification goes, as in conversations.
import { askServer } from '../ground/ask-server.ts';
import { appState } from '../ground/state.ts';

/** Whether the first words of a comment, or of the post, are in view and nothing lies over them. */
function isInSight(comment: string): boolean {
  const element = comment
    ? document.getElementById(`comment-${comment}`)?.querySelector('.words')
    : document.querySelector('.post > article > header');
  if (!element) return false;
  const { left, top } = element.getBoundingClientRect();
  return element.contains(document.elementFromPoint(left + 2, top + 2));
}

/** `look` is to be called after drawing, and `again` when something else has come into view. */
export function createReadNotifications(content: string, signal: AbortSignal): { look(): void; again(): void } {
  /** How many notifications were waiting when everything in view was last looked at. */
  let lastWaiting = 0;
  let busy = false;

  async function read(): Promise<void> {
    const { items } = await askServer('notifications', {});
    for (const { id, seen, content: about, comment } of items) {
      if (signal.aborted) return;
      if (!seen && about === content && isInSight(comment)) await askServer('notification-read', { id });
    }
  }
  function look(): void {
    const waiting = appState()?.layers.unreadInLayers ?? 0;
    // The keyboard may be with the window around this frame.
    if (busy || waiting === lastWaiting || !window.parent.document.hasFocus()) return;
    lastWaiting = waiting;
    if (!waiting) return;
    busy = true;
    // After a failure the badge still leads there.
    read()
      .catch(() => {})
      .finally(() => (busy = false));
  }
  return {
    look,
    again() {
      lastWaiting = 0;
      look();
    },
  };
}
