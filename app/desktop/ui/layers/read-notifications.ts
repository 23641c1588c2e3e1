// Anyone who has an answer before their eyes has read it: its notification goes, as in conversations.
import { askServer } from '../ground/ask-server.ts';
import { appState } from '../ground/state.ts';

/** Its first words, and nothing lies over them. */
function isInSight(comment: string): boolean {
  const element = comment
    ? document.getElementById(`comment-${comment}`)?.querySelector('.words')
    : document.querySelector('.post > article > header');
  if (!element) return false;
  const { left, top } = element.getBoundingClientRect();
  return element.contains(document.elementFromPoint(left + 2, top + 2));
}

/** `look` after drawing; `again` once something else has come into view. */
export function createReadNotifications(content: string, signal: AbortSignal): { look(): void; again(): void } {
  /** With so many waiting, all was looked at. */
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
    // The badge still leads there.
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
