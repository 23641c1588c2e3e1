// How much of what an account deleted stays on the disk, to be restored: the newest, up to a limit. Whatever speaks
// against the author isn't theirs to push out, however much they delete.
import type { Ground } from '../endpoint.ts';

/** In bytes, for each account. */
const MOST_KEPT = 100_000_000;

/**
 * The condition for a removal to be reported, or under appeal. A picture is reported with the profile post in which it
 * stood.
 */
const IS_HELD = `appeal IN ('requested', 'reviewing', 'accepted') OR EXISTS (
  SELECT 1 FROM protected_copies AS along JOIN reports ON reports.target IN (along.target, along.record ->> 'post')
    WHERE along.removal = deleted.removal AND reports.status <> 'dismissed')`;

/**
 * The removals beyond the limit. They count whole, as nothing comes back without all of its files. Those by operators
 * come first, so that no author deletes enough to lose them.
 */
const BEYOND = `WITH deleted AS (
    SELECT removal, cases.number, role, appeal, sum(record ->> 'size') AS size
    FROM protected_files JOIN protected_copies AS copy ON copy.target = file AND copy.kind = 'profile-media'
    JOIN deletion_cases AS cases USING (removal) WHERE owner = ? AND restored IS NULL GROUP BY removal
  )
  SELECT removal FROM (
    SELECT removal, sum(size) OVER (ORDER BY role = 'author', number DESC) AS total FROM deleted WHERE NOT (${IS_HELD})
  ) WHERE total > ${MOST_KEPT}`;

export interface RestorableFiles {
  /**
   * Clears an account's oldest files soon after a deletion, and beside the main thread: somebody may have deleted
   * thousands.
   */
  clearOldest(owner: string): void;
  /** Clears for deletions whose turn hadn't come when the server ended. */
  clearAll(): Promise<void>;
}

export function createRestorableFiles({
  database,
  search,
  layers,
}: Pick<Ground, 'database' | 'search' | 'layers'>): RestorableFiles {
  const release = database.prepare(`DELETE FROM protected_files
    WHERE file IN (SELECT target FROM protected_copies WHERE removal = ? AND kind = 'profile-media')`);
  const findNextOwner = database.prepare('SELECT owner FROM protected_files WHERE owner > ? ORDER BY owner LIMIT 1');
  const waiting = new Set<string>();
  let running: Promise<void> | undefined;

  async function clear(): Promise<void> {
    for (const owner of waiting) {
      waiting.delete(owner);
      const removals = await search(BEYOND, owner);
      if (!database.isOpen) return;
      for (const { removal } of removals) release.run(String(removal));
      if (removals.length > 0) await layers.files.cleanUp();
    }
  }
  const clearWaiting = () => (running ??= clear().finally(() => (running = undefined)));

  return {
    clearOldest(owner) {
      waiting.add(owner);
      setImmediate(() => clearWaiting().catch(console.error));
    },
    async clearAll() {
      for (let next = findNextOwner.get(''); next; ) {
        const owner = String(next.owner);
        waiting.add(owner);
        await clearWaiting();
        next = database.isOpen ? findNextOwner.get(owner) : undefined;
      }
    },
  };
}
