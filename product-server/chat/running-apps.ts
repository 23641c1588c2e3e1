// Which apps were heard of in the last minute: one for each run of an app, however often it connects anew.
import type { Text } from '../../app/shared/texts/sources.ts';
import type { Clock } from '../../platform/time/clock.ts';
import { shortLived } from '../short-lived.ts';

const LATELY = 60_000;
const UNKNOWN: Text = 'Ohne Versionsangabe';

export interface RunningApps {
  /** `run` tells one run of an app from every other. */
  heard(run: string, version: string): void;
  /** The most frequent first. */
  now(): { readonly total: number; readonly versions: readonly { readonly label: string; readonly count: number }[] };
}

export function createRunningApps(clock: Clock): RunningApps {
  const apps = shortLived<string>(clock, LATELY);
  return {
    heard: (run, version) => apps.set(run, version || UNKNOWN),
    now() {
      const counts = new Map<string, number>();
      for (const [, version] of apps.all()) counts.set(version, (counts.get(version) ?? 0) + 1);
      const versions = Array.from(counts, ([label, count]) => ({ label, count })).sort((a, b) => b.count - a.count);
      return { total: versions.reduce((sum, { count }) => sum + count, 0), versions };
    },
  };
}
