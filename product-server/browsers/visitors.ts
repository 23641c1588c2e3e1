// Which pages people's browsers have open, as their extensions report it: in memory alone, under an id that changes
// every day, beside no account and no network address.
import type { Clock } from '../../platform/time/clock.ts';

const LIFETIME = 90_000;
/** The oldest make room for new ones. */
const MOST = 100_000;

export interface Visitors {
  /** Takes the place of what the visitor reported before. */
  report(visitor: string, layers: readonly string[]): void;
  /** How many browsers beside this one have the page open. */
  others(layer: string, visitor: string): number;
}

export function createVisitors(clock: Clock): Visitors {
  /** In the order of their times. */
  const visitors = new Map<string, { readonly layers: readonly string[]; readonly until: number }>();
  const pages = new Map<string, Set<string>>();

  function drop(visitor: string): void {
    for (const layer of visitors.get(visitor)?.layers ?? []) {
      const there = pages.get(layer);
      there?.delete(visitor);
      if (there?.size === 0) pages.delete(layer);
    }
    visitors.delete(visitor);
  }
  function cleanUp(): void {
    for (const [visitor, { until }] of visitors) {
      if (until > clock.steady() && visitors.size <= MOST) return;
      drop(visitor);
    }
  }

  return {
    report(visitor, layers) {
      drop(visitor);
      if (layers.length > 0) visitors.set(visitor, { layers, until: clock.steady() + LIFETIME });
      for (const layer of layers) pages.set(layer, (pages.get(layer) ?? new Set()).add(visitor));
      cleanUp();
    },
    others(layer, visitor) {
      cleanUp();
      const there = pages.get(layer);
      return there ? there.size - (there.has(visitor) ? 1 : 0) : 0;
    },
  };
}
