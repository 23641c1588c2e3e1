// Which apps were heard of in the last minute: one for each run of an app, however often it connects anew. With them come
// the browser extensions that are connected to them, each once, however many apps know it.
import type { ClientInfo } from '../../app/shared/chat/chat-exchange.ts';
import { cleanName } from '../../app/shared/clean-text.ts';
import type { Text } from '../../app/shared/texts/sources.ts';
import type { Clock } from '../../platform/time/clock.ts';
import { createExpiringMap } from '../expiring-map.ts';

const LATELY = 60_000;
const UNKNOWN: Text = 'Ohne Versionsangabe';
const NAME_LENGTH = 40;
/** How many kinds are told, the most frequent first: anybody can make up others without end. */
const KINDS = 50;

type Kind = Pick<ClientInfo, 'version' | 'platform'>;

interface VersionCount {
  readonly label: string;
  readonly count: number;
}

export interface RunningApps {
  /** `run` tells one run of an app from every other. */
  heard(run: string, version: string, platform?: string): void;
  /** Takes all extensions that this app has now. */
  with(run: string, plugins: readonly ClientInfo[]): void;
  left(run: string): void;
  /** The most frequent versions come first. */
  now(): { readonly total: number; readonly versions: readonly VersionCount[] };
  /** The same numbers, told apart by the apps' systems, and with the extensions. */
  parts(): {
    readonly total: number;
    readonly versions: readonly (VersionCount & { readonly platform?: string })[];
    readonly plugins: readonly (Kind & { readonly count: number })[];
  };
}

const SYSTEMS: Readonly<Record<string, string>> = {
  win32: 'PC-App · Windows',
  darwin: 'PC-App · macOS',
  linux: 'PC-App · Linux',
};

function countKinds(kinds: Iterable<readonly [string, Kind]>): (Kind & { readonly count: number })[] {
  const counts = new Map<string, Kind & { count: number }>();
  for (const [, { version, platform }] of kinds) {
    const key = `${version} ${platform}`;
    const known = counts.get(key) ?? { version, platform, count: 0 };
    known.count++;
    counts.set(key, known);
  }
  return [...counts.values()].sort((a, b) => b.count - a.count);
}

export function createRunningApps(clock: Clock): RunningApps {
  const apps = createExpiringMap<Kind>(clock, LATELY);
  const plugins = createExpiringMap<ReadonlyMap<string, Kind>>(clock, LATELY);
  const totalOf = (kinds: readonly { readonly count: number }[]) => kinds.reduce((sum, { count }) => sum + count, 0);
  return {
    heard: (run, version, platform = '') => apps.set(run, { version: version || UNKNOWN, platform }),
    with(run, connected) {
      const kinds = connected.map(({ instance, version, platform }) => {
        return [
          instance,
          { version: cleanName(version, NAME_LENGTH), platform: cleanName(platform, NAME_LENGTH) },
        ] as const;
      });
      plugins.set(run, new Map(kinds));
    },
    left(run) {
      apps.delete(run);
      plugins.delete(run);
    },
    now() {
      const all = Array.from(apps.all(), ([run, { version }]) => [run, { version, platform: '' }] as const);
      const versions = countKinds(all).map(({ version, count }) => ({ label: version, count }));
      return { total: totalOf(versions), versions: versions.slice(0, KINDS) };
    },
    parts() {
      const versions = countKinds(apps.all()).map(({ version, platform, count }) => {
        const system = Object.hasOwn(SYSTEMS, platform) ? SYSTEMS[platform] : platform;
        return { ...(system && { platform: system }), label: version, count };
      });
      const known = new Map(Array.from(plugins.all(), ([, own]) => [...own]).flat());
      return {
        total: totalOf(versions),
        versions: versions.slice(0, KINDS),
        plugins: countKinds(known).slice(0, KINDS),
      };
    },
  };
}
