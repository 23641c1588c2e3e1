// Keeps the figures of the whole community fresh while somebody can see them, and never asks twice for the same.
import type { AppState } from '../../../shared/app-state.ts';
import type { DashboardStats } from '../../../shared/layers/layer-actions.ts';

const POLL_INTERVAL = 5000;
/** The shortest time between the beginnings of two requests, and how long one that would come sooner waits. */
const LEAST_INTERVAL = 700;
const SOON = 750;
/** How long a request waits after a change, which the server may still be taking in. */
const AFTER_CHANGE = 450;
const MOST_PAGES = 200;

/** The figures, and how long their answer took: null when they are kept from before a failure. */
export type TimedStats = Partial<DashboardStats> & { readonly latency: number | null };

export interface CommunityStatsParts {
  ask(pageIds: readonly string[]): Promise<Partial<DashboardStats>>;
  show(stats: TimedStats): void;
  /** The request failed, and there are no earlier figures to show. */
  failed(): void;
  isHidden(): boolean;
  readonly clock?: { now(): number; after(milliseconds: number, run: () => void): () => void };
}

export interface CommunityStats {
  update(state: AppState): void;
  /** Something was changed that the figures tell of. */
  invalidate(): void;
  /** The window or the document may have come into view, or gone. */
  look(): void;
  focused(): void;
}

const pageClock = {
  now: () => performance.now(),
  after(milliseconds: number, run: () => void) {
    const timer = setTimeout(run, milliseconds);
    return () => clearTimeout(timer);
  },
};

function pagesIn({ browsers }: AppState): string[] {
  const pages = new Set<string>();
  for (const { tabs } of browsers) {
    for (const { layerId, visible, excluded } of tabs) {
      if (layerId && visible && !excluded) pages.add(layerId);
      if (pages.size >= MOST_PAGES) return [...pages];
    }
  }
  return [...pages];
}

export function createCommunityStats({
  ask,
  show,
  failed,
  isHidden,
  clock = pageClock,
}: CommunityStatsParts): CommunityStats {
  let state: AppState | undefined;
  let isInSight = false;
  /** Counts the times that the figures went out of sight: an answer from before is dropped. */
  let epoch = 0;
  let lastRefreshAt = Number.NEGATIVE_INFINITY;
  let busy = false;
  let dirty = true;
  let good: Partial<DashboardStats> | undefined;
  let cancel = () => {};

  function schedule(delay: number): void {
    cancel();
    cancel = clock.after(delay, () => void refresh());
  }

  async function refresh(): Promise<void> {
    if (!isInSight || !state || busy) return;
    const began = clock.now();
    if (began - lastRefreshAt < LEAST_INTERVAL) return schedule(SOON);
    cancel();
    lastRefreshAt = began;
    busy = true;
    dirty = false;
    const epochAtStart = epoch;
    try {
      const stats = await ask(pagesIn(state));
      if (epochAtStart === epoch) {
        good = stats;
        show({ ...stats, latency: Math.round(clock.now() - began) });
      }
    } catch {
      if (epochAtStart === epoch) {
        if (good) show({ ...good, latency: null });
        else failed();
      }
    }
    busy = false;
    schedule(dirty ? SOON : Math.max(0, lastRefreshAt + POLL_INTERVAL - clock.now()));
  }

  function look(): void {
    const now = state !== undefined && !isHidden() && state.dashboardVisible !== false;
    if (now === isInSight) return;
    isInSight = now;
    if (now) {
      dirty = true;
      void refresh();
    } else {
      epoch++;
      cancel();
    }
  }

  function invalidate(): void {
    dirty = true;
    if (!busy) schedule(AFTER_CHANGE);
  }

  return {
    update(next) {
      const before = state;
      state = next;
      look();
      if (before && before.dashboardRevision !== next.dashboardRevision) invalidate();
    },
    invalidate,
    look,
    focused() {
      if (clock.now() - lastRefreshAt >= POLL_INTERVAL) void refresh();
    },
  };
}
