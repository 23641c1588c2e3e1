// Which versions of the extension the browsers' stores have. The app knows some by itself, and asks for news.
import { type Fetch, jsonOf, succeeded } from '../../../platform/network/client.ts';
import type { PluginVersionState } from '../../shared/app-state.ts';
import { officialDefaults, officialVersionsIn } from '../../shared/browsers/plugin-versions.ts';

const TIMEOUT = 5000;
const LIMIT = 16_384;

export function createPluginVersions(fetch: Fetch, now: () => number = Date.now) {
  let state: PluginVersionState = {
    versions: officialDefaults(),
    checkedAt: 0,
    source: 'bundled-confirmed-store-catalog',
  };
  let running: Promise<boolean> | undefined;

  async function ask(url: string): Promise<boolean> {
    const headers = { 'Cache-Control': 'no-cache' };
    const reply = await fetch({ url, headers, timeout: TIMEOUT, limit: LIMIT });
    const versions = succeeded(reply) ? officialVersionsIn(jsonOf(reply)) : undefined;
    if (versions) state = { versions, checkedAt: now(), source: 'official-store-catalog' };
    return versions !== undefined;
  }

  return {
    state: () => state,
    /** True when the versions are new ones; whatever goes wrong, the last good ones stay. */
    check(url: string): Promise<boolean> {
      running ??= ask(url)
        .catch(() => false)
        .finally(() => {
          running = undefined;
        });
      return running;
    },
  };
}
