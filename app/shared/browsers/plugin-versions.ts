// The extension's versions: those that we build, those that the stores have, and how they are compared and named.
import { fieldsOf, isRecord } from '../is-record.ts';
import stores from './browser-stores.json' with { type: 'json' };
import type { Platform } from './extension-messages.ts';

/** The versions that this source builds. */
export const BUILT: Readonly<Record<Platform, string>> = { chromium: '0.38.16', firefox: '0.38.5' };

/** Null where the extension stands in no store. */
export type OfficialVersions = Readonly<Record<Platform, string | null>>;

const PLATFORMS = ['chromium', 'firefox'] as const;
const VERSION = /^\d{1,5}(?:\.\d{1,5}){2,3}$/;

const versionIn = (published: unknown, version: unknown): string | null =>
  published === true && typeof version === 'string' && VERSION.test(version) ? version : null;

/** What the app knows of the stores before anybody tells it. */
export function officialDefaults(catalog: Readonly<Record<string, unknown>> = stores): OfficialVersions {
  return {
    chromium: versionIn(catalog.chromePublished, catalog.chromePublishedVersion),
    firefox: versionIn(catalog.firefoxPublished, catalog.firefoxPublishedVersion),
  };
}

/** Nothing of a document is believed when one of its entries can't be right. */
export function officialVersionsIn(document: unknown): OfficialVersions | undefined {
  const plugins = fieldsOf(fieldsOf(document).officialPlugins);
  if (plugins.schema !== 1) return undefined;
  const [chromium, firefox] = PLATFORMS.map((platform) => {
    const { published, version } = isRecord(plugins[platform]) ? plugins[platform] : {};
    return published === false ? null : (versionIn(published, version) ?? undefined);
  });
  return chromium === undefined || firefox === undefined ? undefined : { chromium, firefox };
}

/** Versions are compared by their numbers: 0.38.16 comes after 0.38.9, and 1.2 is 1.2.0. */
export function isNewer(version: string, than: string): boolean {
  const [one, other] = [version, than].map((text) => text.split('.').map(Number)) as [number[], number[]];
  const length = Math.max(one.length, other.length);
  for (let place = 0; place < length; place++) {
    const difference = (one[place] ?? 0) - (other[place] ?? 0);
    if (difference !== 0) return difference > 0;
  }
  return false;
}

/** The version as people read it: 0.38.16 is "CHR.0.26.38.16". */
export function pluginLabel(platform: Platform, version: string): string {
  const [first = '', ...rest] = version.split('.');
  return [platform === 'firefox' ? 'FOX' : 'CHR', first, '26', ...rest].join('.');
}
