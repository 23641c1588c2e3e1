import type { Ground } from '../endpoint.ts';

/** In milliseconds. Whatever is later by more comes from a clock that was far off for a while: no other time follows it. */
const MOST_AHEAD = 40 * 86_400_000;

/**
 * Gives the time of what happens in a conversation now. People's lists go by it, so it is the latest of all, also when
 * the clock was set back meanwhile.
 */
export function createLatestActivity({ database, clock }: Pick<Ground, 'database' | 'clock'>): () => number {
  const lately = database.prepare(`SELECT max(activity) AS last FROM conversations WHERE id IN (
    SELECT conversation FROM conversation_messages WHERE number > (SELECT max(number) FROM conversation_messages) - 100)`);
  let last = Number(lately.get()?.last ?? 0);
  return () => {
    const now = clock.now();
    last = last > now + MOST_AHEAD ? now : Math.max(now, last + 1);
    return last;
  };
}
